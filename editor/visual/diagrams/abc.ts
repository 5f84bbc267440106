import abcjs from "abcjs"
import type {DiagramRenderer} from "./renderer"
import {stripCodeFence} from "./source"

/** Engraves a tune in ABC notation. */
export const renderAbc: DiagramRenderer = (target, source) => {
  abcjs.renderAbc(target, stripCodeFence(source, ["abc", "music", "abcjs"]), {
    add_classes: true,
    paddingtop: 0,
    paddingbottom: 0,
    responsive: "resize",
  })
}

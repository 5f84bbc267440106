/*
 * Has abcjs draw a tune and fits the SVG to the width and text colour of its surroundings.
 */
import abcjs from "abcjs"
import {keepLegible} from "./readable"
import type {PictureRenderer} from "./renderer"
import {stripCodeFence} from "./source"

/** Engraves a tune in ABC notation. */
export const renderAbc: PictureRenderer = (target, source) => {
  const place = document.createElement("div")
  target.append(place)
  abcjs.renderAbc(place, stripCodeFence(source, ["abc", "music", "abcjs"]), {
    add_classes: true,
    paddingtop: 0,
    paddingbottom: 0,
    responsive: "resize",
  })
  const svg = place.querySelector("svg")!
  svg.removeAttribute("style")
  svg.style.width = "100%"
  // Titles have no colour of their own.
  svg.setAttribute("fill", "currentColor")
  // Takes the SVG out of the div and drops the div with whatever else is in it.
  target.replaceChildren(svg)
  keepLegible(svg)
}

import type {Extension} from "@codemirror/state"
import {ViewPlugin} from "@codemirror/view"
import {writeCode} from "../../commands"

/** What is copied here stays code in a note. */
export const copiedCode = (language: string): Extension =>
  ViewPlugin.define(({dom}) => {
    const stop = new AbortController()
    // Outside of the text, where the framework has put it on the clipboard by then.
    const write = ({clipboardData, defaultPrevented}: ClipboardEvent) => {
      if (clipboardData && defaultPrevented) writeCode(clipboardData, language)
    }
    for (const type of ["copy", "cut"] as const) dom.addEventListener(type, write, stop)
    return {destroy: () => stop.abort()}
  })

import type {Extension} from "@codemirror/state"
import {lineSelection} from "./line-selection"
import {pointerPress} from "./press"
import {quickDrag} from "./quick-drag"
import {snappedPress, wordPress} from "./snapped-press"
import {tableCrossing} from "./table-crossing"

/** What clicks and drags select in the visual mode. */
export const pointerSelection: Extension = [
  pointerPress,
  lineSelection,
  snappedPress,
  wordPress,
  quickDrag,
  tableCrossing,
]

import {getPageParameter} from "../../services"

/** Whether the desktop draws the window's title bar. Otherwise the page moves, sizes and closes the window. */
export const hasSystemFrame = () => getPageParameter("window-frame") !== "none"

import * as vue from "vue"
import * as core from "../../packages/plugin-core"
import {desktop} from "../services"

/** What the scripts of plugins get from the window: its own Vue, the clients of the host, and the way to the workbench. */
export const pluginHost = Object.freeze({vue, desktop, core})

/** The user's other programs: browser, file manager, default applications. */
import {notice, request} from "../channel"

/** Opens a page of the maker's website, given by its path. */
export const openWebsite = request<[path?: string], void>("shell/openWebsite")
/** Opens a web, mail or telephone address; other schemes are ignored. */
export const openExternal = notice<[url: string]>("shell/openExternal")
/** Opens a path with its default program; answers the error's text, empty on success. */
export const openPath = request<[path: string], string>("shell/openPath")
export const showItemInFolder = request<[path: string], true>("shell/showItemInFolder")

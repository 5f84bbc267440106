import {withoutTrailingSeparators} from "../../../packages/core"

const keyOf = (folder: string) => withoutTrailingSeparators(folder.trim()).toLowerCase()

/** Whether two folders of the list of recent ones are the same for the user. */
export const isSameFolder = (one: string, other = "") => keyOf(one) === keyOf(other)

import {t} from "../../i18n"

/** What stands in place of a file that nothing enabled can show. */
export const unsupportedText = (name: string) =>
  t("ui.plugin_unsupported_file", {extension: name.slice(Math.max(0, name.lastIndexOf(".")))})

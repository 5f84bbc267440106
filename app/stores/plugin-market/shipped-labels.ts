import type {PluginManifest} from "../../../packages/plugin-core"
import {t} from "../../i18n"

/** Manifests speak one language; those of the plugins that ship with the application speak the window's. */
const labels: Record<string, () => Partial<PluginManifest>> = {
  assistant: () => ({
    name: t("online.shipped.assistant"),
    description: t("online.shipped.assistant_description"),
  }),
  "control-board": () => ({
    name: t("online.shipped.board"),
    description: t("online.shipped.board_description"),
    sidebarLabel: t("online.shipped.board"),
  }),
}

export const inWindowLanguage = (manifest: PluginManifest): PluginManifest => ({
  ...manifest,
  ...(Object.hasOwn(labels, manifest.id) && labels[manifest.id]!()),
})

/*
 * Describes what the application itself brings in the same manifest form as plugins, so that it
 * can be listed and merged with them.
 */
import type {PluginManifest} from "../../../packages/plugin-core"
import {BUILTIN_THEMES} from "../../themes"

/** Markdown files are edited by the application's own editor. */
export const BUILTIN_MARKDOWN_PLUGIN: PluginManifest = {
  id: "markdown",
  name: "Markdown",
  description: "Built-in Markdown editing powered by QzEditor.",
  version: "builtin",
  supportedExtensions: [".md"],
  createFileTypes: [{id: "markdown-file", label: "Markdown", extension: ".md"}],
}

/**
 * With apiVersion 1, mergeCatalogManifests keeps such an entry instead of taking the market's,
 * which only replaces themes that have another one.
 */
export const BUILTIN_THEME_MANIFESTS: readonly PluginManifest[] = BUILTIN_THEMES.map(
  ({id, name, description, mode}) => ({
    id,
    name,
    description,
    version: "1.0.0",
    kind: "theme",
    theme: {id, mode, apiVersion: 1},
    supportedExtensions: [],
    enabledByDefault: false,
  }),
)

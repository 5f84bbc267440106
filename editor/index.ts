// The editor component's public module: what plugins and pages get that load the editor when they need it.
export {createQzEditor, QzEditor} from "./api"
export {jumpToQzEditorOutline, moveQzEditorCursorToEnd, subscribeQzEditorOutline} from "./api/page-editors"
export {codeFileLanguage, codeFileLanguages, resolveCodeFileLanguage} from "./code"
export {createQzCodeEditor, QzCodeEditor} from "./code/editor"
export {
  normalizeSyntaxOptions,
  normalizeWikiPath,
  parseWikiDocument,
  resolveWikiAnchor,
  serializeWikiLink,
  syntaxFeatures,
  wikiHref,
  wikiLinkAt,
  wikiLinks,
  wikiTargetPath,
} from "./markdown"
export {resolveWikiFile} from "./markdown/wiki/resolve-file"
export {WikiWorkspaceIndex} from "./markdown/wiki/workspace-index"
export {renderQzMarkdownPreview} from "./preview"
export {getMarkdownShortcutBindings, markdownShortcutDefinitions} from "./shortcuts"
export {showQzEditorSearchMatch} from "./visual"

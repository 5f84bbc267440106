/**
 * What has failed, in the words of people. Keys in capitals are codes of the system, and those of the reader of YAML. What ends with a colon and a blank
 * is followed by the name of what it is about.
 */
const english = {
  EACCES: "You don't have permission to read or change this file or folder.",
  EBUSY: "Another program is using this file or folder.",
  EDQUOT: "Your share of the disk is full.",
  EEXIST: "A file or folder with this name exists already.",
  EIO: "The disk reports an error. It may be damaged or unplugged.",
  ELOOP: "This link leads back to itself.",
  EMFILE: "Too many files are open. Close some programs and try again.",
  ENAMETOOLONG: "This name is too long.",
  ENODEV: "The drive with this file is not there. Plug it in, or save under another name.",
  ENOENT: "This file or folder doesn't exist any more.",
  ENOSPC: "The disk is full. Make room and try again.",
  ENOTDIR: "A part of this path is not a folder.",
  ENOTEMPTY: "This folder is not empty.",
  EPERM: "The system doesn't allow this. It may be write-protected, or in use by another program.",
  EROFS: "This drive can only be read.",
  ESTALE: "The network drive can't be reached.",
  ETIMEDOUT: "The network drive doesn't answer.",

  amongLogs: "Choose a destination outside the log directory",
  changedAfterPreparation: "Document changed after preparation; operation cancelled",
  changedAgain: "File changed again; review the latest disk version before continuing",
  changedDuringExport: "Document changed during export",
  changedElsewhere: "Document was modified outside this session; unsaved edits retained",
  changedMeanwhile: "Document changed on disk; unsaved edits retained instead of overwriting it",
  changedOnDisk: "Document changed on disk",
  chooseAbsoluteFolder: "Please choose an absolute notes directory",
  chooseMarkdown: "Please choose a Markdown (.md) file.",
  compositionRuns: "Finish input composition before continuing",
  destinationExists: "Destination already exists",
  documentClosed: "Document closed",
  documentCloses: "Document is preparing to close",
  documentDeleted: "Document was deleted; pending save discarded",
  editorSilent: "Document editor did not respond; operation cancelled",
  imageNotConverted: "PNG conversion failed",
  invalidDiagramReference: "Invalid diagram file reference",
  invalidReference: "Invalid file reference",
  linkInTheWay: "A link stands in the way: ",
  logsNotOpened: "Cannot open log directory",
  nameInArchive: "Invalid name in the archive: ",
  noCredentialStore: "Secure credential storage is unavailable",
  noFolderThere: "No folder can be made there. Choose another place.",
  noImageFolder: "No image save directory configured",
  noImageInClipboard: "Could not read an image from the clipboard",
  noKeyStore: "The system's key store is unavailable",
  noMarkdownFile: "No active Markdown file",
  noReferencedFolder: "No referenced file directory configured",
  noStylesheet: "Theme stylesheet is unavailable: ",
  notAFolder: "Not a folder: ",
  notDiscarded: "Could not discard changes for ",
  noteThroughLink: "Cannot create a note through a symbolic link",
  otherWindowPrepares: "Another window is preparing a document operation; try again after it finishes",
  pluginNotFound: "Plugin not found: ",
  pluginNotLoaded: "Could not load installed plugin: ",
  pluginsDownload: "Wait for plugin downloads to finish before switching source",
  pluginWithoutDiscard: "Plugin does not support discard",
  pluginWithoutDraft: "Plugin does not expose its unsaved draft",
  pluginWithoutRetry: "Plugin does not support retry",
  previewEmpty: "Theme preview is empty",
  previewFormat: "Unsupported theme preview format",
  readOnlyHere: "Document is read-only in this window",
  referenceNoFile: "The referenced path is not a file",
  regionChanges: "Service region is changing. Please try again.",
  serviceBusy: "Wait for official service requests or downloads to finish before switching region.",
  sessionClosed: "Document session is closed",
  stylesheetNotLoaded: "Could not load theme stylesheet: ",
  stylesheetTimeout: "Timed out loading theme stylesheet: ",
  tooManySearches: "Too many concurrent searches",
  twiceInArchive: "Two files have the same name in the archive: ",

  // Properties of a note
  invalidYaml: "Invalid YAML",
  propertyChanged: "Property changed; try again.",
  propertyOnlyInSource: "Edit this property in YAML source.",
  propertyWithoutName: "Property name cannot be empty.",
  tagsExpected: "Enter a list of text tags.",
  scalarExpected: "Enter a scalar YAML value.",
  propertiesExpected: "YAML front matter must be a mapping of properties.",
  jsonExpected: "Enter a list or an object in JSON.",
  ALIAS_PROPS: "An alias can't have an anchor or a tag.",
  BAD_ALIAS: "This alias belongs to no anchor above it.",
  BAD_COLLECTION_TYPE: "A tag doesn't fit its value.",
  BAD_DIRECTIVE: "A line that begins with % can't be read.",
  BAD_DQ_ESCAPE: "In quotes, a backslash needs another one before it.",
  BAD_INDENT: "A line is indented too much or too little.",
  BAD_PROP_ORDER: "An anchor or tag has to stand right before its value.",
  BAD_SCALAR_START: "A value that begins with this character needs quotes.",
  BLOCK_AS_IMPLICIT_KEY: "A value with a colon needs quotes.",
  BLOCK_IN_FLOW: "Within brackets, values are parted by commas.",
  DUPLICATE_KEY: "Two properties have the same name.",
  IMPOSSIBLE: "This can't be read.",
  KEY_OVER_1024_CHARS: "A name is too long.",
  MISSING_CHAR: "A character is missing: a quote, bracket, comma or colon.",
  MULTILINE_IMPLICIT_KEY: "A property needs a colon behind its name, on the same line.",
  MULTIPLE_ANCHORS: "A value can have one anchor only.",
  MULTIPLE_DOCS: "Properties end at the first line of three dashes.",
  MULTIPLE_TAGS: "A value can have one tag only.",
  NON_STRING_KEY: "A name has to be text.",
  RESOURCE_EXHAUSTION: "Values lie too deep in each other.",
  TAB_AS_INDENT: "Lines are indented by blanks, not by tabs.",
  TAG_RESOLVE_FAILED: "A tag doesn't fit its value.",
  UNEXPECTED_TOKEN: "Something stands where nothing is expected.",

  // Cells of a table
  mergedCells: "Merged cells require an HTML table",
  invalidCells: "Invalid table selection",
  cutCells: "Selection must contain complete cells",
}

/**
 * The English catalogue is the source of the key names: `keyof` turns them into `FailureKey`, and
 * the Chinese catalogue is declared with this type. A key added to or dropped from one catalogue
 * alone is therefore a compile error, and so is a misspelt key in a call of `failure`.
 */
type Sentences = typeof english
/** Names a sentence of the catalogue. */
export type FailureKey = keyof Sentences

/**
 * Sentences that take a name end in a full-width colon here, because `failureWords` puts the name
 * right behind the sentence and adds no separator of its own. With `notAFolder` and "/x" the
 * result is "不是文件夹：/x". A sentence without that ending would run into the name, so when a sentence
 * starts or stops taking a name, its ending has to change in both catalogues.
 */
const chinese: Sentences = {
  EACCES: "你没有读取或更改此文件或文件夹的权限。",
  EBUSY: "其他程序正在使用此文件或文件夹。",
  EDQUOT: "你的磁盘配额已用完。",
  EEXIST: "已存在同名的文件或文件夹。",
  EIO: "磁盘报告错误，可能已损坏或被拔出。",
  ELOOP: "此链接指向它自己。",
  EMFILE: "打开的文件过多。请关闭一些程序后重试。",
  ENAMETOOLONG: "名称过长。",
  ENODEV: "此文件所在的驱动器不在。请插入驱动器，或以其他名称保存。",
  ENOENT: "此文件或文件夹已不存在。",
  ENOSPC: "磁盘已满。请腾出空间后重试。",
  ENOTDIR: "此路径中有一部分不是文件夹。",
  ENOTEMPTY: "此文件夹不是空的。",
  EPERM: "系统不允许此操作。它可能受写保护，或正被其他程序使用。",
  EROFS: "此驱动器是只读的。",
  ESTALE: "无法访问网络驱动器。",
  ETIMEDOUT: "网络驱动器没有响应。",

  amongLogs: "请选择日志文件夹以外的位置",
  changedAfterPreparation: "文档已发生变化，操作已取消",
  changedAgain: "文件再次发生变化，请先查看磁盘上的最新版本",
  changedDuringExport: "导出期间文档已更改，请重新导出",
  changedElsewhere: "文档已被其他程序修改，未保存的编辑仍保留",
  changedMeanwhile: "磁盘上的文档已更改，未保存的编辑仍保留",
  changedOnDisk: "磁盘上的文档已更改",
  chooseAbsoluteFolder: "请选择笔记文件夹的完整路径",
  chooseMarkdown: "请选择 Markdown (.md) 文件。",
  compositionRuns: "请先完成输入法的输入",
  destinationExists: "目标已存在",
  documentClosed: "文档已关闭",
  documentCloses: "文档正准备关闭",
  documentDeleted: "文档已删除，待保存的内容已舍弃",
  editorSilent: "编辑器没有响应，操作已取消",
  imageNotConverted: "无法将图片转换为 PNG",
  invalidDiagramReference: "图表文件引用无效",
  invalidReference: "文件引用无效",
  linkInTheWay: "路径中有链接：",
  logsNotOpened: "无法打开日志文件夹",
  nameInArchive: "压缩包中的名称无效：",
  noCredentialStore: "安全凭据存储不可用",
  noFolderThere: "无法在该位置创建文件夹，请另选位置。",
  noImageFolder: "未配置图片保存目录",
  noImageInClipboard: "无法从剪贴板读取图片",
  noKeyStore: "系统的密钥存储不可用",
  noMarkdownFile: "没有打开的 Markdown 文件",
  noReferencedFolder: "未配置引用文件目录",
  noStylesheet: "主题样式表不可用：",
  notAFolder: "不是文件夹：",
  notDiscarded: "无法放弃更改：",
  noteThroughLink: "无法通过符号链接创建笔记",
  otherWindowPrepares: "另一个窗口正在处理文档，请待其完成后重试",
  pluginNotFound: "找不到插件：",
  pluginNotLoaded: "无法加载已安装的插件：",
  pluginsDownload: "请等待插件下载完成后再切换来源",
  pluginWithoutDiscard: "插件不支持放弃更改",
  pluginWithoutDraft: "插件未提供其未保存的草稿",
  pluginWithoutRetry: "插件不支持重试",
  previewEmpty: "主题预览为空",
  previewFormat: "不支持此主题预览格式",
  readOnlyHere: "文档在此窗口中为只读",
  referenceNoFile: "引用的路径不是文件",
  regionChanges: "正在切换服务地区，请重试。",
  serviceBusy: "请等待服务请求或下载完成后再切换地区。",
  sessionClosed: "文档已关闭",
  stylesheetNotLoaded: "无法加载主题样式表：",
  stylesheetTimeout: "加载主题样式表超时：",
  tooManySearches: "同时进行的搜索过多",
  twiceInArchive: "压缩包中有两个同名文件：",

  invalidYaml: "YAML 无效",
  propertyChanged: "属性已发生变化，请重试。",
  propertyOnlyInSource: "请在 YAML 源码中编辑此属性。",
  propertyWithoutName: "属性名称不能为空。",
  tagsExpected: "请输入文本标签的列表。",
  scalarExpected: "请输入单个 YAML 值。",
  propertiesExpected: "YAML 前置数据必须由属性组成。",
  jsonExpected: "请输入 JSON 格式的列表或对象。",
  ALIAS_PROPS: "别名不能带有锚点或标签。",
  BAD_ALIAS: "此别名之前没有对应的锚点。",
  BAD_COLLECTION_TYPE: "标签与值的类型不符。",
  BAD_DIRECTIVE: "无法读取以 % 开头的行。",
  BAD_DQ_ESCAPE: "引号中的反斜杠前需要再加一个反斜杠。",
  BAD_INDENT: "有一行的缩进过多或过少。",
  BAD_PROP_ORDER: "锚点或标签必须紧接在值之前。",
  BAD_SCALAR_START: "以此字符开头的值需要加引号。",
  BLOCK_AS_IMPLICIT_KEY: "含有冒号的值需要加引号。",
  BLOCK_IN_FLOW: "括号内的值要用逗号分隔。",
  DUPLICATE_KEY: "有两个同名的属性。",
  IMPOSSIBLE: "无法读取此内容。",
  KEY_OVER_1024_CHARS: "名称过长。",
  MISSING_CHAR: "缺少字符：引号、括号、逗号或冒号。",
  MULTILINE_IMPLICIT_KEY: "属性名称后面需要有冒号，并且在同一行。",
  MULTIPLE_ANCHORS: "一个值只能有一个锚点。",
  MULTIPLE_DOCS: "属性在第一行三个短横线处结束。",
  MULTIPLE_TAGS: "一个值只能有一个标签。",
  NON_STRING_KEY: "名称必须是文本。",
  RESOURCE_EXHAUSTION: "值的嵌套过深。",
  TAB_AS_INDENT: "请用空格而不是制表符缩进。",
  TAG_RESOLVE_FAILED: "标签与值不符。",
  UNEXPECTED_TOKEN: "出现了多余的内容。",

  mergedCells: "只有 HTML 表格才能合并单元格",
  invalidCells: "这些单元格无法合并",
  cutCells: "所选区域只包含了合并单元格的一部分",
}

/** What stays of a failure where its error can't go: in answers, and on the way between host and page. */
export interface FailureReport {
  /** English, for logs and plugins. */
  message: string
  /**
   * Set when the failure comes from the catalogue. It decides what is shown, and `message` is then
   * not shown at all. Without it, `failureWords` can go by the text of the message alone.
   */
  key?: FailureKey
  /** The name of what has failed, if the sentence leaves room for one. */
  about?: string
}

/**
 * Spreading an empty or undefined `about` adds nothing, so the property is left out rather than
 * set to an empty text: `named("documentClosed", "")` gives just `{key: "documentClosed"}`. Errors
 * and reports are both built through here and so carry the same properties.
 */
const named = (key: FailureKey, about?: string) => ({key, ...(about && {about})})

/** An error whose text people read in their own language. */
export const failure = (key: FailureKey, about = ""): Error & FailureReport =>
  Object.assign(new Error(english[key] + about), named(key, about))

/**
 * Takes whatever was thrown: an error, a report made earlier, a plain text, even null. It reads
 * the properties by name and doesn't ask for the class, so a report passed in again yields the
 * same report. A key on the value itself wins; otherwise the chain of causes is searched for one,
 * as long as the messages agree.
 */
export function reportOf(failed: unknown): FailureReport {
  // `failed ?? {}` keeps null and undefined from throwing when they are taken apart. The default
  // for `message` uses `failed` itself and not that empty object, so a thrown text "x" gives the
  // message "x", and null gives "null". An error with an empty message keeps the empty message,
  // since defaults replace undefined only.
  const {message = String(failed), key, about, cause} = (failed ?? {}) as Partial<FailureReport & Error>
  // With a key of its own, a failure is complete and its cause is never looked at. Going through
  // `named` again also drops an empty `about`.
  if (key) return {message, ...named(key, about)}
  // Who only passes a failure on says the same.
  const first = cause === undefined ? undefined : reportOf(cause)
  // Suppose an error says "Not a folder: /x" and its cause is `failure("notAFolder", "/x")`. The
  // messages are equal, so the report of the cause is returned, with key and name, and the text
  // can still be shown in Chinese. If the outer error says something else, its own message stays
  // and the key of the cause is dropped, as that sentence would hide what the outer error adds.
  // Without a cause, `first` is undefined, which equals no message.
  return first?.message === message ? first : {message}
}

/** The error again that a report was made of. */
export const errorFrom = ({message, key, about}: FailureReport): Error =>
  Object.assign(new Error(message), key && named(key, about))

/**
 * What to show of anything that was thrown, of its report or its message. The system's own messages, which begin with
 * a code ("ENOSPC: no space left on device, write"), are told in words that people use.
 */
export function failureWords(failed: unknown, language: string): string {
  // `about` falls back to an empty text because it is appended below, where undefined would show
  // up as a word. A bare message works as well as an error, since `reportOf` turns a text into a
  // report.
  const {message, key, about = ""} = reportOf(failed)
  // Compares the beginning of the language tag, so "zh", "zh-CN" and "zh-TW" share one catalogue.
  // Any other language gets English. The comparison minds capitals: the tag has to begin with a
  // small "zh".
  const sentences = language.startsWith("zh") ? chinese : english
  // Matches at the very start, a capital E and further capitals, and the lookahead leaves the
  // colon and the blank out of the match: "ENOSPC: no space left on device, write" gives "ENOSPC".
  // "Error: x" gives nothing because of its small letters. The codes of the YAML reader don't
  // begin with E, so they are found by key and not by this pattern.
  const code = /^E[A-Z]+(?=: )/.exec(message)?.[0]
  // The key comes first, as it names the sentence exactly, while the code is only read out of the
  // text. The pattern also matches codes that have no sentence, such as "ECONNREFUSED"; the check
  // with `hasOwn` turns these into undefined and is what makes the cast to `FailureKey` true.
  const known = key ?? (code && Object.hasOwn(sentences, code) ? (code as FailureKey) : undefined)
  // For `failure("notAFolder", "/x")` the name follows the sentence. For a system code there is no
  // name, because `reportOf` gives `about` only together with a key; the rest of the system's
  // message, such as ", write", is dropped. What has neither key nor known code is shown as it
  // came, whatever the language.
  return known ? sentences[known] + about : message
}

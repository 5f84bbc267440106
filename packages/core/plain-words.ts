/**
 * Turns the English text of a failure into words to show, going by the text alone. `inPlainWords`
 * first looks for a system code at the start of the message and takes its sentence from the table
 * of the language. Failing that, and only for Chinese, `inChinese` looks the message up among the
 * application's own sentences. What neither step knows is returned unchanged, so an unknown
 * message is still shown.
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
  EPERM: "The system doesn't allow this.",
  EROFS: "This drive can only be read.",
  ESTALE: "The network drive can't be reached.",
  ETIMEDOUT: "The network drive doesn't answer.",
}

/**
 * Typed by the English table, so both have the same codes, and a code that is missing here doesn't
 * compile.
 */
const chinese: typeof english = {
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
  EPERM: "系统不允许此操作。",
  EROFS: "此驱动器是只读的。",
  ESTALE: "无法访问网络驱动器。",
  ETIMEDOUT: "网络驱动器没有响应。",
}

/** Failures of our own, which logs and plugins know by their English words. What is behind a colon is a name. */
const sentences: Record<string, string> = {
  "A link stands in the way: ": "路径中有链接：",
  "Another window is preparing a document operation; try again after it finishes":
    "另一个窗口正在处理文档，请待其完成后重试",
  "Cannot create a note through a symbolic link": "无法通过符号链接创建笔记",
  "Cannot open log directory": "无法打开日志文件夹",
  "Choose a destination outside the log directory": "请选择日志文件夹以外的位置",
  "Could not create note": "无法创建笔记",
  "Could not discard changes for ": "无法放弃更改：",
  "Could not load installed plugin: ": "无法加载已安装的插件：",
  "Could not load theme stylesheet: ": "无法加载主题样式表：",
  "Could not read an image from the clipboard": "无法从剪贴板读取图片",
  "Destination already exists": "目标已存在",
  "Document changed after preparation; operation cancelled": "文档已发生变化，操作已取消",
  "Document changed during export": "导出期间文档已更改，请重新导出",
  "Document changed on disk": "磁盘上的文档已更改",
  "Document closed": "文档已关闭",
  "Document editor did not respond; operation cancelled": "编辑器没有响应，操作已取消",
  "Document is preparing to close": "文档正准备关闭",
  "Document is read-only in this window": "文档在此窗口中为只读",
  "Document session is closed": "文档已关闭",
  "Document was deleted; pending save discarded": "文档已删除，待保存的内容已舍弃",
  "Document was modified outside this session; unsaved edits retained":
    "文档已被其他程序修改，未保存的编辑仍保留",
  "Failed to save image": "图片保存失败",
  "File changed again; review the latest disk version before continuing":
    "文件再次发生变化，请先查看磁盘上的最新版本",
  "Finish input composition before continuing": "请先完成输入法的输入",
  "Invalid diagram file reference": "图表文件引用无效",
  "Invalid file reference": "文件引用无效",
  "Invalid name in the archive: ": "压缩包中的名称无效：",
  "No active Markdown file": "没有打开的 Markdown 文件",
  "No folder can be made there. Choose another place.": "无法在该位置创建文件夹，请另选位置。",
  "No image save directory configured": "未配置图片保存目录",
  "No referenced file directory configured": "未配置引用文件目录",
  "Not a folder: ": "不是文件夹：",
  "Please choose a Markdown (.md) file.": "请选择 Markdown (.md) 文件。",
  "Please choose an absolute notes directory": "请选择笔记文件夹的完整路径",
  "Plugin does not expose its unsaved draft": "插件未提供其未保存的草稿",
  "Plugin does not support discard": "插件不支持放弃更改",
  "Plugin does not support retry": "插件不支持重试",
  "Plugin not found: ": "找不到插件：",
  "PNG conversion failed": "无法将图片转换为 PNG",
  "Secure credential storage is unavailable": "安全凭据存储不可用",
  "Service region is changing. Please try again.": "正在切换服务地区，请重试。",
  "The referenced path is not a file": "引用的路径不是文件",
  "The system's key store is unavailable": "系统的密钥存储不可用",
  "Theme preview is empty": "主题预览为空",
  "Theme stylesheet is unavailable: ": "主题样式表不可用：",
  "This installer is not offered any more": "此安装程序已不再提供",
  "Timed out loading theme stylesheet: ": "加载主题样式表超时：",
  "Too many concurrent searches": "同时进行的搜索过多",
  "Two files have the same name in the archive: ": "压缩包中有两个同名文件：",
  "Unsupported theme preview format": "不支持此主题预览格式",
  "Wait for official service requests or downloads to finish before switching region.":
    "请等待服务请求或下载完成后再切换地区。",
  "Wait for plugin downloads to finish before switching source": "请等待插件下载完成后再切换来源",
}

/**
 * Gives undefined for a message it doesn't know, which lets the caller fall back to the English
 * text.
 */
function inChinese(message: string): string | undefined {
  // The lazy match stops at the first colon with a blank, so a name may contain another one:
  // "Plugin not found: a: b" gives "Plugin not found: ", and "a: b" is left as the name. Without a
  // match, `start` is empty.
  const [start = ""] = /^.*?: /.exec(message) ?? []
  // The keys keep their colon and blank, so `start` has to include both to be found. An empty
  // `start` skips the lookup.
  const named = start && sentences[start]
  // The whole message is tried first, for sentences without a name. Otherwise the name is cut off
  // by the length of the English start and put behind the Chinese one: "找不到插件：a: b".
  return sentences[message] ?? (named ? named + message.slice(start.length) : undefined)
}

/** A message to show: the system's own ("ENOSPC: no space left on device, write") in words that people use. */
export function inPlainWords(message: string, language: string): string {
  // The lookahead asks for the colon and blank but keeps them out of the code, which must equal a
  // key of the tables.
  const code = /^E[A-Z]+(?=: )/.exec(message)?.[0]
  const isChinese = language.startsWith("zh")
  const words: Record<string, string> = isChinese ? chinese : english
  // A code without a sentence yields undefined and falls through to the next step. The sentence
  // for a code replaces the entire message, including the operation that the system names at its
  // end. In English the application's own sentences need no lookup, as the message is already the
  // text to show.
  return (code && words[code]) || (isChinese && inChinese(message)) || message
}

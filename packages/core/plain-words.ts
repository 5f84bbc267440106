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

/** Failures of our own, which logs and plugins know by their English words. */
const sentences: Record<string, string> = {
  "Cannot create a note through a symbolic link": "无法通过符号链接创建笔记",
  "Could not create note": "无法创建笔记",
  "Document is preparing to close": "文档正准备关闭",
  "Document is read-only in this window": "文档在此窗口中为只读",
  "Failed to save image": "图片保存失败",
  "Invalid diagram file reference": "图表文件引用无效",
  "Invalid file reference": "文件引用无效",
  "No active Markdown file": "没有打开的 Markdown 文件",
  "No folder can be made there. Choose another place.": "无法在该位置创建文件夹，请另选位置。",
  "No image save directory configured": "未配置图片保存目录",
  "No referenced file directory configured": "未配置引用文件目录",
  "PNG conversion failed": "无法将图片转换为 PNG",
  "Please choose a Markdown (.md) file.": "请选择 Markdown (.md) 文件。",
  "Plugin does not expose its unsaved draft": "插件未提供其未保存的草稿",
  "Plugin does not support discard": "插件不支持放弃更改",
  "Plugin does not support retry": "插件不支持重试",
  "The referenced path is not a file": "引用的路径不是文件",
  "Wait for plugin downloads to finish before switching source": "请等待插件下载完成后再切换来源",
}

/** A message to show: the system's own ("ENOSPC: no space left on device, write") in words that people use. */
export function inPlainWords(message: string, language: string): string {
  const code = /^E[A-Z]+(?=: )/.exec(message)?.[0]
  const isChinese = language.startsWith("zh")
  const words: Record<string, string> = isChinese ? chinese : english
  return (code && words[code]) || (isChinese && sentences[message]) || message
}

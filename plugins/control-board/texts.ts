/**
 * Holds the control board's wording in two languages and picks one by locale. The English object
 * sets the shape: `Texts` is derived from it, so a key missing from the Chinese one fails the type
 * check.
 */
const english = {
  quickNote: "Quick note",
  agenda: "Today",
  addTask: "New task: 14:30 Call Ann",
  notedFor: (day: string) => `Noted for ${day}`,
  nothing: "Nothing to do today",
  pet: "Pet on the desktop",
  unavailable: "The file can't be read or written at the moment.",
  unsavedInTab: "Your last entries wait: the note is open in a tab, and was changed elsewhere too.",
  openNote: "Open the note",
  retry: "Try again",
  reminder: "Reminder",
}

const chinese: typeof english = {
  quickNote: "随手小记",
  agenda: "今日安排",
  addTask: "新任务：14:30 给小安打电话",
  notedFor: day => `已记入${day}`,
  nothing: "今天没有任务",
  pet: "桌面宠物",
  unavailable: "目前无法读取或写入该文件。",
  unsavedInTab: "最近的内容尚未保存：该笔记已在标签页中打开，同时也在别处被更改。",
  openNote: "打开笔记",
  retry: "重试",
  reminder: "提醒",
}

export type Texts = typeof english

/**
 * "zh-CN" and "zh-TW" both get Chinese; a locale without that prefix falls back to English.
 */
export const textsFor = (locale: string): Texts => (locale.startsWith("zh") ? chinese : english)

const english = {
  quickNote: "Quick note",
  agenda: "Today",
  addTask: "New task: 14:30 Call Ann",
  nothing: "Nothing to do today",
  done: "Done",
  pet: "Pet on the desktop",
  elsewhere: "Another window writes here.",
  writeHere: "Write here",
  reminder: "Reminder",
}

const chinese: typeof english = {
  quickNote: "随手小记",
  agenda: "今日安排",
  addTask: "新任务：14:30 给小安打电话",
  nothing: "今天没有任务",
  done: "已完成",
  pet: "桌面宠物",
  elsewhere: "另一个窗口正在编辑。",
  writeHere: "在此编辑",
  reminder: "提醒",
}

export type Texts = typeof english

export const textsFor = (locale: string): Texts => (locale.startsWith("zh") ? chinese : english)

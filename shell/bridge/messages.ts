/** The first member of every message between page and host. */
export const pageMessage = {
  /** request number, channel, arguments … */
  request: 0,
  /** channel, arguments … */
  notice: 1,
} as const

export const hostMessage = {
  /** request number, value */
  answer: 0,
  /** request number, error */
  failure: 1,
  /** channel, arguments … */
  notice: 2,
} as const

/** Channels that the shell itself answers. */
export const shellChannels = {
  externalLink: "shell/external-link",
  filePaths: "shell/file-paths",
  spelling: "shell/spelling",
  words: "shell/words",
} as const

/** Under this name a page keeps the files whose paths it asks for, by the number of the question. */
export const waitingFiles = "__shellFiles"

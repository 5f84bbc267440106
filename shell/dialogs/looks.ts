/*
 * Remembers the look that each window set last, so that a dialog can match its parent; without
 * one, the latest look of any window serves.
 */
import type {Look, Looks, ShellWindow} from "../types"

export class DialogLooks implements Looks {
  readonly #looks = new WeakMap<ShellWindow, Look>()
  #latest: Look

  /** @param locale the desktop's */
  constructor(locale: string) {
    // Until a window sets a look, "zh-TW" gives "zh-CN" and "de" gives "en".
    this.#latest = {language: locale.toLowerCase().startsWith("zh") ? "zh-CN" : "en", colorScheme: "system"}
  }

  of(window?: ShellWindow) {
    return (window && this.#looks.get(window)) ?? this.#latest
  }

  set(window: ShellWindow, look: Look) {
    this.#looks.set(window, look)
    this.#latest = look
  }
}

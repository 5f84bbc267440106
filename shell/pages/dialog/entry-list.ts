import type {FolderEntry} from "../../dialogs/messages"

/** Letters typed within this time belong to one name, in milliseconds. */
const typingPause = 900

/** The entries that the picker shows, and which of them are selected. */
export class EntryList {
  entries: FolderEntry[] = []
  /** The entry that the keyboard is at, and the one from which Shift selects. */
  current = -1
  private anchor = -1
  private readonly names = new Set<string>()
  private typed = {text: "", at: 0}

  constructor(private readonly isMultiple: boolean) {}

  get currentEntry(): FolderEntry | undefined {
    return this.entries[this.current]
  }

  get selected(): FolderEntry[] {
    return this.entries.filter(entry => this.isSelected(entry))
  }

  isSelected({name}: FolderEntry): boolean {
    return this.names.has(name)
  }

  /** Shows other entries, none of which is selected; the keyboard goes to the one of the name. */
  show(entries: FolderEntry[], current?: string) {
    this.entries = entries
    this.names.clear()
    this.current = this.anchor = entries.findIndex(({name}) => name === current)
  }

  select(index: number, {extend = false, toggle = false} = {}) {
    const entry = this.entries[index]
    if (!entry) return
    if (this.isMultiple && toggle) {
      if (!this.names.delete(entry.name)) this.names.add(entry.name)
    } else {
      const from = this.isMultiple && extend && this.anchor >= 0 ? this.anchor : index
      this.names.clear()
      for (const {name} of this.entries.slice(Math.min(from, index), Math.max(from, index) + 1))
        this.names.add(name)
    }
    if (!extend) this.anchor = index
    this.current = index
  }

  selectAllFiles() {
    if (!this.isMultiple) return
    for (const {name, isFolder} of this.entries) if (!isFolder) this.names.add(name)
  }

  /** The entry whose name begins with the letters typed of late, this one the last. */
  indexOfTyped(letter: string): number {
    const now = performance.now()
    const text = (now - this.typed.at < typingPause ? this.typed.text : "") + letter.toLowerCase()
    this.typed = {text, at: now}
    return this.entries.findIndex(({name}) => name.toLowerCase().startsWith(text))
  }
}

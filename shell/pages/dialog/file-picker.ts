/*
 * Runs the picker's page for choosing a folder, files or a place to save, and draws it with lit
 * from the fields of one object. Opening a path fetches its listing, from which the filtered
 * entries go into the list; clicks and keys then select, open another folder or confirm.
 * Confirming sends paths to the shell, or puts a question over the picker that must be answered
 * first. Folders are read asynchronously, so the latest one asked for wins and confirming waits
 * for it. Fields are plain, so a change shows only after a call of update.
 */
import {html, nothing} from "lit"
import type {FolderEntry, FolderListing, PickerOptions, Place} from "../../dialogs/messages"
import {extensionOf, formatDate, formatSize, shownEntries, withExtension} from "./entries"
import {EntryList} from "./entry-list"
import {answer, canBeName, createFolder, isTaken, listFolder, listPlaces} from "./host"
import {icons} from "./icons"
import {handleMessageKeys, messageBox} from "./message-box"
import {texts} from "./texts"

/** How many entries a key goes on in the list. */
const steps: Record<string, number> = {
  ArrowUp: -1,
  ArrowDown: 1,
  PageUp: -10,
  PageDown: 10,
  Home: -Infinity,
  End: Infinity,
}

/** In words, where the system's own name no person understands. */
function reasonOf(error: unknown) {
  const message = error instanceof Error ? error.message : String(error)
  return message.startsWith("ENOENT") ? texts.missing : message
}

export class FilePicker {
  private places: Place[] = []
  private listing?: FolderListing
  private readonly list: EntryList
  private error = ""
  /**
   * Index into the filters of the options. Without filters it finds undefined, which lets every
   * file through.
   */
  private filter = 0
  private withHidden = false
  /**
   * Used for saving only; kept as typed, and trimmed when it is confirmed.
   */
  private fileName = ""
  /** A path that the user types in place of the folder's. */
  private location?: string
  /**
   * Text of the field for a new folder. Undefined means that there is no field, while "" is a
   * field that was emptied.
   */
  private newFolder?: string
  /** What the user has to answer before anything else. The second button goes on. */
  private question?: {message: string; detail?: string; buttons: string[]; goOn?: () => void}
  /** The folder that is on its way; false when it can't be shown. Whoever is faster than the disk means that one. */
  private opening?: Promise<boolean>

  constructor(
    private readonly options: PickerOptions,
    private readonly update: () => void,
  ) {
    this.list = new EntryList(options.isMultiple)
  }

  /**
   * Draws once before anything has arrived, then again with the places. For saving, it finally
   * selects the proposed name, so that typing replaces it.
   */
  async start() {
    this.update()
    const [places] = await Promise.all([listPlaces(), this.open(this.options.startPath)])
    this.places = places
    this.update()
    if (this.options.kind !== "save" || this.newFolder !== undefined) return
    // Whoever has already changed the name keeps cursor and text.
    if (this.fileName !== (this.listing?.fileName ?? "")) return
    const input = document.querySelector<HTMLInputElement>("#file-name")!
    input.focus()
    // Leaves the extension out of the selection: of "plan.md", 7 letters less 3 selects "plan".
    input.setSelectionRange(0, this.fileName.length - (extensionOf(this.fileName).length + 1 || 0))
    if (!extensionOf(this.fileName)) input.select()
  }

  // ---------------------------------------------------------------------------------- folders

  private async open(path: string, select?: string) {
    // The old folder stays in view until the new listing is there. Failure leaves it in place too,
    // with the error shown instead of its entries.
    const listed = listFolder(path)
    // Turns failure into false, so that those who wait for the folder need not catch anything.
    const opening = listed.then(
      () => true,
      () => false,
    )
    // Set before anything is awaited, so an Enter that follows at once finds it. A later call
    // replaces it, which tells this one to give up.
    this.opening = opening
    const {fileName} = this
    try {
      const listing = await listed
      // Another folder was asked for meanwhile; its own call does the rest.
      if (opening !== this.opening) return
      this.listing = listing
      this.error = ""
      this.location = undefined
      // What was typed while a slow drive was read stays.
      const isName = this.options.kind === "save" && this.fileName === fileName
      // A path that led to a folder brings no name, so the one in the field is kept while moving
      // between folders.
      if (isName && listing.fileName !== undefined) this.fileName = listing.fileName
      this.show(select ?? listing.fileName)
    } catch (error) {
      if (opening !== this.opening) return
      this.error = reasonOf(error)
    }
    this.opening = undefined
    this.update()
    // After an error the focus stays where it is, for instance in the path that needs correcting.
    if (!this.error) this.takeKeyboard()
    this.scrollToCurrent()
  }

  /** What is typed next is meant for the entries or the name, not for the button that led here. */
  private takeKeyboard() {
    // The field for a new folder is still open and keeps the focus.
    if (this.newFolder !== undefined) return
    const field = this.options.kind === "save" ? "#file-name" : "[role=listbox]"
    document.querySelector<HTMLElement>(field)?.focus()
  }

  /**
   * Rebuilds the list from the current listing, filter and hidden setting, which drops the
   * selection.
   */
  private show(select?: string) {
    const {kind, filters} = this.options
    const shown = {kind, filter: filters[this.filter], withHidden: this.withHidden}
    this.list.show(shownEntries(this.listing?.entries ?? [], shown), select)
    // When saving, the name field says what is chosen, so the entry is only marked as current.
    // Without a current entry the index is -1 and nothing gets selected.
    if (kind !== "save") this.list.select(this.list.current)
  }

  /**
   * The trail runs from the root to this folder, so the parent is the last but one; at the root
   * there is none. The folder just left becomes the current entry.
   */
  private goUp() {
    const trail = this.listing?.trail ?? []
    const parent = trail.at(-2)
    if (parent) this.open(parent.path, trail.at(-1)!.name)
  }

  /**
   * Waits for a folder that is being opened, since the new one is meant to go in there. An empty
   * name just closes the field.
   */
  private async makeFolder() {
    if (this.opening && !(await this.opening)) return
    const name = this.newFolder?.trim()
    if (!name || !this.listing) return this.stopTyping()
    // Taken before the checks are awaited, so opening another folder meanwhile doesn't change
    // where this one is made.
    const {path, prefix} = this.listing
    if (!(await canBeName(name))) return this.refuse(name)
    if (await isTaken(prefix + name)) return this.ask({message: texts.taken(name), buttons: [texts.ok]})
    try {
      await createFolder(path, name)
    } catch (error) {
      return this.ask({message: texts.notCreated(name), detail: reasonOf(error), buttons: [texts.ok]})
    }
    // Cleared before opening, or the field would stay and keep the keyboard from the new folder's
    // entries.
    this.newFolder = undefined
    return this.open(prefix + name)
  }

  // ---------------------------------------------------------------------------------- choosing

  private select(index: number, how?: {extend?: boolean; toggle?: boolean}) {
    const entry = this.list.entries[index]
    // Covers -1, for typed letters that match no name, and index 0 of an empty list.
    if (!entry) return
    this.list.select(index, how)
    // Clicking a file proposes its name for saving; a folder leaves the name alone.
    if (this.options.kind === "save" && !entry.isFolder) this.fileName = entry.name
    this.update()
    this.scrollToCurrent()
  }

  private activate(entry: FolderEntry) {
    if (entry.isFolder) this.open(this.listing!.prefix + entry.name)
    else this.confirm()
  }

  private get canConfirm() {
    if (!this.listing) return false
    // Without a selection the folder that is shown is itself the answer.
    if (this.options.kind === "folder") return true
    if (this.options.kind === "save") return this.fileName.trim() !== ""
    return this.list.selected.length > 0
  }

  /**
   * Answers with what is chosen, or goes on to whatever must come first: opening a folder,
   * refusing a name or asking about replacing.
   */
  private async confirm() {
    // Enter may come before the folder's entries. If that folder can't be read, nothing is
    // confirmed, rather than something in the old one.
    if (this.opening && !(await this.opening)) return
    if (!this.canConfirm) return
    const {kind, filters} = this.options
    const {path, prefix} = this.listing!
    const {selected, entries} = this.list
    if (kind === "folder") return answer([selected[0] ? prefix + selected[0].name : path])
    if (kind === "files") {
      // A folder among the selected entries is opened and the files beside it are not answered.
      const folder = selected.find(({isFolder}) => isFolder)
      return folder ? this.open(prefix + folder.name) : answer(selected.map(({name}) => prefix + name))
    }
    const typed = this.fileName.trim()
    // Elsewhere than on Windows a name may hold a "\".
    if ((prefix.endsWith("\\") ? /[\\/]/ : /\//).test(typed)) return this.open(this.fullPath(typed))
    // The name of a folder in the list opens it instead of saving a file beside it.
    if (entries.some(({name, isFolder}) => isFolder && name === typed)) return this.open(prefix + typed)
    // The extension comes before the checks, because the full name is what must be allowed and
    // free: "aux" is checked as "aux.md".
    const name = withExtension(typed, filters[this.filter])
    if (!(await canBeName(name))) return this.refuse(name)
    const target = prefix + name
    if (!(await isTaken(target))) return answer([target])
    // The order matters: answerQuestion runs goOn for index 1 only.
    const buttons = [texts.cancel, texts.replace]
    const goOn = () => answer([target])
    this.ask({message: texts.taken(name), detail: texts.takenDetail, buttons, goOn})
  }

  /** A path that was typed or pasted counts from the folder that is shown. */
  private fullPath(typed: string) {
    const prefix = this.listing?.prefix ?? ""
    const isWindows = prefix.endsWith("\\")
    // Windows copies paths between quotes.
    const path = isWindows ? typed.replace(/^"(.*)"$/, "$1") : typed
    // Paths from a root, a drive or "~" stay as they are; others get the prefix. In "/home/",
    // "notes/a.md" becomes "/home/notes/a.md", and "~plan" is an ordinary name.
    return (isWindows ? /^(?:~|[a-z]:)?[\\/]|^~$/i : /^~?\/|^~$/).test(path) ? path : prefix + path
  }

  /** On Windows, many a name stands for a device, or would hide the text in another file. */
  private refuse = (name: string) => this.ask({message: texts.invalidName(name), buttons: [texts.ok]})

  private ask(question: NonNullable<FilePicker["question"]>) {
    this.question = question
    this.update()
    document.querySelector<HTMLElement>(".overlay button.primary")?.focus()
  }

  /**
   * Going on skips the redraw, since the answer ends the dialog. Otherwise the focus returns to
   * the field that caused the question; the new folder's field comes first in the page and so wins
   * over the file name.
   */
  private answerQuestion(index: number) {
    const {goOn} = this.question!
    this.question = undefined
    if (index === 1) return goOn?.()
    this.update()
    document.querySelector<HTMLElement>("#new-folder, #file-name")?.focus()
  }

  // ---------------------------------------------------------------------------------- keyboard

  handleKey(event: KeyboardEvent) {
    // Keys that belong to an input method, such as the Enter that accepts a word, are not
    // commands.
    if (event.isComposing) return
    // While a question is open, no key reaches the picker behind it.
    if (this.question) return handleMessageKeys(event, () => this.answerQuestion(0))
    const isInput = event.composedPath()[0] instanceof HTMLInputElement
    const run = this.commandFor(event, isInput)
    if (!run) return
    // Only for keys with a command, so that the others still type text or move the focus.
    event.preventDefault()
    run()
  }

  /**
   * The order decides who gets a key. Commands above the check for inputs also work while typing;
   * below it, Ctrl+A in a field selects its text and not the files.
   */
  private commandFor(event: KeyboardEvent, isInput: boolean): (() => void) | undefined {
    const {key, altKey} = event
    const hasModifier = event.ctrlKey || event.metaKey
    if (key === "Escape") return () => this.cancel()
    if (altKey && key === "ArrowUp") return () => this.goUp()
    if (hasModifier && key.toLowerCase() === "h") return () => this.toggleHidden()
    if (hasModifier && key.toLowerCase() === "l") return () => this.changeLocation()
    if (isInput) return key === "Enter" ? () => this.enterInput() : undefined
    if (hasModifier && key.toLowerCase() === "a") return () => this.selectAll()
    return hasModifier || altKey ? undefined : this.listCommandFor(event)
  }

  private listCommandFor({key, shiftKey, target}: KeyboardEvent): (() => void) | undefined {
    const {currentEntry: entry, current, entries} = this.list
    // On a button, Enter is left to the browser, which presses it. When choosing a folder, Enter
    // confirms the current one, and ArrowRight is the key that opens it.
    if (key === "Enter" && !(target instanceof HTMLButtonElement))
      return () => (entry?.isFolder && this.options.kind !== "folder" ? this.activate(entry) : this.confirm())
    if (key === "Backspace" || key === "ArrowLeft") return () => this.goUp()
    if (key === "ArrowRight" && entry?.isFolder) return () => this.activate(entry)
    if (key in steps) {
      // Clamping makes the infinite steps of Home and End land on the first and last entry. With
      // no current entry, ArrowDown goes from -1 to 0.
      const index = Math.max(0, Math.min(entries.length - 1, current + steps[key]!))
      return () => this.select(index, {extend: shiftKey})
    }
    // The key becomes the first character of the path. Its default is prevented, so it isn't typed
    // a second time.
    if (key === "/" || key === "~") return () => this.typeLocation(key)
    // Names of special keys, such as "Tab", are longer than one character and so are not taken for
    // typed letters.
    return key.length === 1 && key !== " " ? () => this.select(this.list.indexOfTyped(key)) : undefined
  }

  /**
   * The first Escape closes an open field, the next one the dialog.
   */
  private cancel() {
    if (this.location === undefined && this.newFolder === undefined) answer(null)
    else this.stopTyping()
  }

  private stopTyping() {
    this.location = this.newFolder = undefined
    this.update()
  }

  private enterInput() {
    // An open path field takes the Enter first, then one for a new folder; the file name counts
    // when neither is open.
    if (this.location !== undefined) this.openLocation(this.location.trim())
    else if (this.newFolder !== undefined) this.makeFolder()
    else this.confirm()
  }

  private selectAll() {
    this.list.selectAllFiles()
    this.update()
  }

  private toggleHidden() {
    this.withHidden = !this.withHidden
    // Positions shift when hidden entries come or go, so the current entry is found again by name.
    this.show(this.list.currentEntry?.name)
    this.update()
    this.takeKeyboard()
  }

  private typeLocation(text: string) {
    this.location = text
    // The field is looked up right after this, so update must have drawn the page when it returns.
    this.update()
    const input = document.querySelector<HTMLInputElement>("#location")!
    input.focus()
    input.setSelectionRange(text.length, text.length)
    return input
  }

  /** A pasted path takes the place of the one that is shown. */
  private changeLocation() {
    this.typeLocation(this.listing?.prefix ?? "").select()
  }

  /**
   * A typed path to a file in the list is answered at once when opening files. If the file is
   * missing or filtered out, its folder is merely shown; for saving, its name is left for the user
   * to confirm.
   */
  private async openLocation(typed: string) {
    await this.open(this.fullPath(typed))
    const {fileName} = this.listing ?? {}
    if (this.options.kind !== "files" || fileName === undefined || this.list.currentEntry?.name !== fileName)
      return
    await this.confirm()
  }

  /** Proposes a name that is free, for who has no hand at the keyboard. */
  private startNewFolder() {
    const taken = new Set(this.listing?.entries.map(({name}) => name))
    let name = texts.newFolder
    // Counts from 2, so an existing "New folder" leads to "New folder 2". Hidden entries count as
    // taken too.
    for (let number = 2; taken.has(name); number++) name = `${texts.newFolder} ${number}`
    this.newFolder = name
    this.update()
    document.querySelector<HTMLInputElement>("#new-folder")?.select()
  }

  private scrollToCurrent() {
    document.querySelector(".current")?.scrollIntoView({block: "nearest"})
  }

  // ---------------------------------------------------------------------------------- view

  view() {
    const {kind, buttonLabel} = this.options
    // An empty label falls back to the default text as well.
    const confirmLabel =
      buttonLabel || {folder: texts.selectFolder, files: texts.open, save: texts.save}[kind]
    // Behind a question the picker is inert, so neither mouse nor Tab can reach it.
    return html`
      <div class="picker" ?inert=${this.question !== undefined}>
        <header>${this.toolbar()}</header>
        <nav>${this.places.map(place => this.place(place))}</nav>
        <section>${this.error ? html`<p class="hint">${texts.unreadable}<small>${this.error}</small></p>` : this.entryTable()}</section>
        <footer>
          ${kind === "save" ? this.nameField() : nothing}
          ${this.filterField()}
          <button @click=${() => answer(null)}>${texts.cancel}</button>
          <button class="primary" ?disabled=${!this.canConfirm} @click=${() => this.confirm()}>${confirmLabel}</button>
        </footer>
      </div>
      ${this.questionBox()}
    `
  }

  private toolbar() {
    const trail = this.listing?.trail ?? []
    // Typing in the path field stores the text without a redraw, because nothing else on the page
    // depends on it.
    const path =
      this.location === undefined
        ? html`<div class="trail" @dblclick=${() => this.changeLocation()}>
            ${trail.map(({name, path}) => html`<button class="plain" @click=${() => this.open(path)}>${name}</button>`)}
          </div>`
        : html`<input id="location" aria-label=${texts.location} spellcheck="false" .value=${this.location}
            @input=${(event: InputEvent) => (this.location = (event.target as HTMLInputElement).value)} />`
    // Buttons that don't switch anything pass no isOn and get no aria-pressed.
    const iconButton = (label: string, icon: unknown, run: () => void, isOn?: boolean) =>
      html`<button class="plain icon" title=${label} aria-label=${label} aria-pressed=${isOn ?? nothing} @click=${run}>${icon}</button>`
    return html`
      ${iconButton(texts.up, icons.up, () => this.goUp())}
      ${path}
      ${iconButton(texts.hiddenFiles, icons.hidden, () => this.toggleHidden(), this.withHidden)}
      ${iconButton(texts.newFolder, icons.newFolder, () => this.startNewFolder())}
    `
  }

  private place({name, path}: Place) {
    const isHere = this.listing?.path === path
    return html`<button class="plain place" aria-current=${isHere ? "true" : nothing} @click=${() => this.open(path)}>
      ${icons[name]} ${name === "drive" ? path : texts[name]}
    </button>`
  }

  private entryTable() {
    const {entries, current} = this.list
    const newFolder =
      this.newFolder === undefined
        ? nothing
        : html`<div class="new-folder">
            ${icons.folder}
            <input id="new-folder" aria-label=${texts.newFolder} .value=${this.newFolder}
              @input=${(event: InputEvent) => (this.newFolder = (event.target as HTMLInputElement).value)} />
            <button @click=${() => this.makeFolder()}>${texts.create}</button>
          </div>`
    // Before the first listing arrives an empty table is drawn, since nothing is known yet about
    // the folder.
    if (!entries.length && this.listing) {
      // A folder with nothing but hidden entries counts as empty; otherwise the hint says that
      // nothing fits.
      const isEmpty = this.listing.entries.every(({name}) => name.startsWith("."))
      const noMatch = this.options.kind === "folder" ? texts.noFolders : texts.noMatch
      return html`${newFolder}<p class="hint">${isEmpty ? texts.empty : noMatch}</p>`
    }
    return html`
      ${newFolder}
      <div class="columns"><span>${texts.name}</span><span>${texts.size}</span><span>${texts.modified}</span></div>
      <ul role="listbox" tabindex="0" aria-multiselectable=${this.options.isMultiple} aria-activedescendant=${current >= 0 ? `entry-${current}` : nothing}>
        ${entries.map((entry, index) => this.row(entry, index))}
      </ul>
    `
  }

  /**
   * The id is what aria-activedescendant of the list refers to: the focus stays on the list while
   * the current row changes.
   */
  private row(entry: FolderEntry, index: number) {
    const {name, isFolder, size, modified} = entry
    return html`<li id="entry-${index}" role="option" aria-selected=${this.list.isSelected(entry)}
      class=${index === this.list.current ? "current" : ""}
      @click=${(event: MouseEvent) => this.select(index, {extend: event.shiftKey, toggle: event.ctrlKey || event.metaKey})}
      @dblclick=${() => this.activate(entry)}>
      <span class=${isFolder ? "folder" : "file"}>${isFolder ? icons.folder : icons.file}<b>${name}</b></span>
      <span>${isFolder ? "" : formatSize(size)}</span>
      <span>${formatDate(modified)}</span>
    </li>`
  }

  /**
   * Redraws on input, because the confirm button is disabled while the name is blank.
   */
  private nameField() {
    return html`<label>${texts.fileName}
      <input id="file-name" spellcheck="false" .value=${this.fileName}
        @input=${(event: InputEvent) => {
          this.fileName = (event.target as HTMLInputElement).value
          this.update()
        }} />
    </label>`
  }

  private filterField() {
    const {filters, kind} = this.options
    if (!filters.length || kind === "folder") return html`<span class="space"></span>`
    // Gives labels such as "Markdown (.md, .txt)"; a filter for all files shows its name alone.
    const label = ({name, extensions}: (typeof filters)[number]) =>
      extensions.includes("*")
        ? name || texts.allFiles
        : `${name} (${extensions.map(end => `.${end}`).join(", ")})`
    return html`<select class="filter" aria-label=${texts.allFiles} ?disabled=${filters.length === 1}
      @change=${(event: Event) => {
        this.filter = (event.target as HTMLSelectElement).selectedIndex
        this.show()
        this.update()
      }}>${filters.map(filter => html`<option>${label(filter)}</option>`)}</select>`
  }

  private questionBox() {
    if (!this.question) return nothing
    // The first button is both default and cancel, so replacing a file takes a deliberate choice
    // of the second.
    const options = {...this.question, kind: "warning", defaultButton: 0, cancelButton: 0} as const
    return html`<div class="overlay">${messageBox(options, index => this.answerQuestion(index))}</div>`
  }
}

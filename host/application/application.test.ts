/*
 * Runs ApplicationFolders and SpellcheckWords on real files in a temporary folder, made before
 * each test and removed after it. Building a second object over the same folder stands for a
 * restart, as it knows only what was stored. The data and documents folders are missing at first,
 * so the tests also cover a first start.
 */
import {mkdir, mkdtemp, readdir, readFile, rm, writeFile} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {afterEach, beforeEach, expect, it, vi} from "vitest"
import {thisSystem, toFilePath} from "../../packages/core"
import {StateFile} from "../state-file"
import {ApplicationFolders} from "./application-folders"
import {SpellcheckWords} from "./spellcheck-words"

const english = "Welcome to Folivant.md"
const chinese = "欢迎使用Folivant.md"
const welcomeNotes = join(import.meta.dirname, "welcome")

/**
 * Set anew for each test. The helpers below read it when called, so they work only inside a test
 * or hook.
 */
let home: string
const at = (...names: string[]) => join(home, ...names)
const open = (locale = "en-GB") =>
  new ApplicationFolders({
    app: {
      locale,
      folders: {
        userData: at("data"),
        documents: at("Documents"),
        home,
        temporary: tmpdir(),
        resources: home,
      },
    },
    welcomeNotes,
  })
/**
 * Writes the settings file from which the preferred language is read; the key is one flat name
 * with a dot, not a nested object.
 */
const setLanguage = async (language: string) => {
  await mkdir(at("data/appConfig"), {recursive: true})
  await writeFile(at("data/appConfig/settings.json"), JSON.stringify({"appearance.language": language}))
}

beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), "folivant-application-"))
})
afterEach(() => rm(home, {recursive: true}))

it("offers the chosen notes folder, then one of an earlier version, then the default", async () => {
  const folders = open()
  expect(await folders.initialNotesDirectory()).toBe(at("Documents/Folivant"))
  await mkdir(at("data/notes"), {recursive: true})
  expect(await folders.initialNotesDirectory()).toBe(at("data/notes"))
  // The spaces and the trailing slash must go: the path is trimmed, then resolved.
  expect(await folders.prepareInitialNotesDirectory(` ${at("mine")}/ `, "en")).toBe(toFilePath(at("mine")))
  // A new object finds the choice, which proves that it came from the file and not from memory.
  expect(await open().initialNotesDirectory()).toBe(at("mine"))
  // A relative path in the file is ignored, so the earlier folder, which still exists, is offered
  // again.
  await writeFile(at("data/appConfig/initial-notes.json"), '{"directory": "mine"}')
  expect(await folders.initialNotesDirectory()).toBe(at("data/notes"))
})

it("takes only absolute notes folders", async () => {
  for (const folder of ["mine", " ", undefined, "./x", 7])
    await expect(open().prepareInitialNotesDirectory(folder, "en")).rejects.toThrow(
      "Please choose an absolute notes directory",
    )
  // The path is checked before anything is made, so refused input leaves no folder behind.
  expect(await readdir(home)).toEqual([])
})

// Relies on /proc, where Linux lets nobody make folders and answers ENOENT even to a recursive
// attempt.
it.runIf(process.platform === "linux")("says so where no notes folder can be made", async () => {
  await expect(open().prepareInitialNotesDirectory("/proc/my/notes", "en")).rejects.toThrow(
    "No folder can be made",
  )
  // The folder is recorded only after the welcome note is in place, so the failed attempt left no
  // choice behind.
  expect(await open().initialNotesDirectory()).toBe(at("Documents/Folivant"))
})

// Needs a disk that ignores letter case, as is usual on Windows and macOS: "mine" is asked for,
// and the existing "Mine" is answered.
it.runIf(thisSystem !== "linux")("names the notes folder as the disk does", async () => {
  await mkdir(at("Mine"))
  expect(await open().prepareInitialNotesDirectory(at("mine"), "en")).toBe(toFilePath(at("Mine")))
})

it("welcomes in the given language, then the settings', then the system's", async () => {
  const notes = async (locale: string, language: unknown) => {
    // Starts from an empty place, so that a note left by the previous call can't show up in the
    // listing.
    await rm(at("notes"), {recursive: true, force: true})
    await open(locale).prepareInitialNotesDirectory(at("notes"), language)
    return readdir(at("notes"))
  }
  // "fr" is no interface language and no settings exist yet, so the system's locale decides; it
  // counts as Chinese because a hyphen follows "zh".
  expect(await notes("zh-Hans-CN", "fr")).toEqual([chinese])
  expect(await notes("zh-CN", "en")).toEqual([english])
  await setLanguage("en")
  expect(await notes("zh-CN", undefined)).toEqual([english])
  // A stored language that isn't supported counts as none, so the locale decides again and no
  // preferred language is reported.
  await setLanguage("fr")
  expect(await notes("zh-CN", undefined)).toEqual([chinese])
  expect(await open("zh-CN").initialLanguage()).toEqual({system: "zh-CN"})
})

it("changes the language of the welcome note, but never a note that the user has edited", async () => {
  const folders = open()
  await folders.prepareInitialNotesDirectory(home, "en")
  await folders.prepareInitialNotesDirectory(home, "zh-CN")
  // The notes folder is the home folder itself, where the data folder also appears, so the listing
  // can't be compared as a whole.
  expect(await readdir(home)).toEqual(expect.arrayContaining([chinese]))
  expect(await readdir(home)).not.toContain(english)

  await writeFile(at(chinese), "mine")
  // The edited note differs from the shipped one and stays beside the English note. Switching back
  // then finds it in place, doesn't copy over it, and removes the untouched English note.
  await folders.prepareInitialNotesDirectory(home, "en")
  await folders.prepareInitialNotesDirectory(home, "zh-CN")
  expect(await readFile(at(chinese), "utf8")).toBe("mine")
  expect(await readdir(home)).not.toContain(english)
})

it("copies the shipped plugins once, and again after a failure", async () => {
  const error = vi.spyOn(console, "error").mockImplementation(() => {})
  const syncBundledPlugins = vi
    .fn()
    .mockRejectedValueOnce(new Error("disk full"))
    .mockResolvedValue(undefined)
  const folders = new ApplicationFolders({
    app: {locale: "en", folders: {userData: at("data")} as never},
    welcomeNotes,
    syncBundledPlugins,
  })
  // The first copying fails, yet the folder is still answered, and the failure clears the way for
  // another try.
  expect(await folders.remotePluginDirectory()).toBe(toFilePath(at("data/remote-plugins")))
  // Both calls share one copying, so the total is two: the failed one and this one.
  await Promise.all([folders.remotePluginDirectory(), folders.remotePluginDirectory()])
  expect(syncBundledPlugins).toHaveBeenCalledTimes(2)
  error.mockRestore()
})

it("keeps the user's words, sorted, however many changes come at once", async () => {
  const file = at("appConfig/words.json")
  let accepted: string[] = []
  const openWords = () => new SpellcheckWords(new StateFile(file), list => (accepted = list))
  const stored = async () => JSON.parse(await readFile(file, "utf8"))

  const words = openWords()
  // All four calls wait for the same first read, and the blank word is dropped without a write.
  // The order is that of localeCompare; by character codes "äpfel" would come last.
  await Promise.all([words.add(" Folivant "), words.add("zebra"), words.add(" "), words.add("äpfel")])
  expect(await stored()).toEqual(["äpfel", "Folivant", "zebra"])
  // Fifty overlapping changes must end with the list of the last call, whose index is 49.
  const many = Array.from({length: 50}, (_, index) => words.replace(["b", ` a${index} `, ""]))
  await Promise.all(many)
  expect(await stored()).toEqual(["a49", "b"])

  await openWords().load()
  expect(accepted).toEqual(["a49", "b"])
  await expect(words.replace(["a", 1])).rejects.toThrow("must be an array of strings")
})

it("leaves a damaged word list alone until the next change", async () => {
  const error = vi.spyOn(console, "error").mockImplementation(() => {})
  await writeFile(at("words.json"), "[oops")
  const words = new SpellcheckWords(new StateFile(at("words.json")), () => {})
  // Loading only logs the damage and doesn't write; adding a word then replaces the whole file.
  await words.load()
  expect(await readFile(at("words.json"), "utf8")).toBe("[oops")
  await words.add("new")
  expect(await readFile(at("words.json"), "utf8")).toBe('[\n  "new"\n]\n')
  error.mockRestore()
})

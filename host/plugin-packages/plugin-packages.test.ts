/*
 * Tests how plugin packages are verified, unpacked and brought into the user's folder, with real
 * files instead of mocks. Each test works in a temporary folder of its own, `home`, in which `at`
 * finds places. Most packages are written whole and then spoilt in one respect, so that the
 * expected message shows which check has caught it. The tests of the shipped plugins run the whole
 * sync and then look at the folders and the list of grants that it leaves on disk.
 */
import {randomBytes} from "node:crypto"
import {mkdir, mkdtemp, readdir, readFile, rm, stat, symlink, writeFile} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join, resolve} from "node:path"
import {strToU8, zipSync} from "fflate"
import {afterEach, beforeEach, describe, expect, it} from "vitest"
import {writeChecksums} from "../../scripts/pack-plugin.mjs"
import {withBackend, writePackage} from "../../testing/plugin-package"
import {unpackArchive} from "./archive"
import {BackendGrants} from "./backend-grants"
import {listOriginalPlugins, syncBundledPlugins} from "./bundled-plugins"
import {resolvePluginPath} from "./package-files"
import {verifyPluginPackage} from "./verify-package"

let home: string
const at = (...names: string[]) => join(home, ...names)

beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), "folivant-packages-"))
})
afterEach(() => rm(home, {recursive: true}))

const theme = {
  kind: "theme",
  theme: {id: "dusk", mode: "dark", apiVersion: 1, stylesheet: "style.css", previewImage: "dusk.png"},
}
/**
 * Empty files will do: the theme rules ask for their names and whether they are there, not what
 * they hold.
 */
const themeFiles = {"style.css": "", "dusk.png": ""}

describe("a package", () => {
  it("is accepted with all its files, and its hash names the build", async () => {
    await writePackage(at("a"), {...theme, ...withBackend}, {...themeFiles, "icons/a.svg": "<svg/>"})
    // Only files are listed, so an empty folder makes no difference from the checksums.
    await mkdir(at("a/empty"))
    const first = verifyPluginPackage(at("a"))
    expect(first.manifest.id).toBe("sample")
    await writeFile(at("a/icons/a.svg"), "<svg></svg>")
    // Without a new list the changed icon would be refused. The build hash is the digest of that
    // list, so the change reaches it by way of the icon's new digest.
    writeChecksums(at("a"))
    expect(verifyPluginPackage(at("a")).buildHash).not.toBe(first.buildHash)
  })

  it.each<[string, Record<string, unknown>, Record<string, string>?]>([
    ["Invalid compiled plugin manifest", {id: "Sample"}],
    ["Invalid compiled plugin manifest", {version: "1.2"}],
    ['"name" has to be', {name: undefined}],
    ['"supportedExtensions" has to be', {supportedExtensions: undefined}],
    ['"createFileTypes" has to be', {createFileTypes: [null]}],
    ['"id" is a name of the application', {id: "markdown"}],
    ["Invalid compiled plugin entry", {runtimeEntry: "main.js"}],
    ["Unsupported plugin host API", {hostApiVersion: undefined}],
    ["Invalid plugin backend declaration", {...withBackend, backendEntry: "backend.js"}],
    ["Invalid plugin backend declaration", {...withBackend, backendEntry: "../backend.cjs"}],
    ["Invalid plugin backend declaration", {...withBackend, permissions: []}],
    ["Invalid theme manifest", {kind: "theme"}],
    ["Theme stylesheet missing", theme, {"dusk.png": ""}],
    ["Theme preview missing", theme, {"style.css": ""}],
    ["Source files must not ship: plugin.js.map", {}, {"plugin.js.map": ""}],
  ])("is refused: %s", async (message, manifest, files) => {
    await writePackage(at("a"), manifest, files)
    expect(() => verifyPluginPackage(at("a"))).toThrow(message)
  })

  it("is refused with its place when a folder lies around it", async () => {
    await writePackage(at("a/sample"))
    // The message is the path of the inner manifest, which tells the caller where the package
    // really begins.
    expect(() => verifyPluginPackage(at("a"))).toThrow(
      expect.objectContaining({code: "PACKAGE_IN_FOLDER", message: "sample/manifest.json"}),
    )
    // With no manifest one folder down either, the ordinary message for a missing file appears.
    await rm(at("a/sample/manifest.json"))
    expect(() => verifyPluginPackage(at("a"))).toThrow("manifest.json is missing")
  })

  it("is refused when its files are not those of the list", async () => {
    await writePackage(at("a"), {}, {"icon.svg": "<svg/>"})
    await writeFile(at("a/icon.svg"), "<svg />")
    expect(() => verifyPluginPackage(at("a"))).toThrow("Plugin checksum mismatch: icon.svg")
    // The icon still has the wrong digest, but the names are compared before any file is hashed,
    // so the additional file is reported first.
    await writeFile(at("a/more.txt"), "")
    expect(() => verifyPluginPackage(at("a"))).toThrow("Plugin file list differs from checksums: more.txt")
    await rm(at("a/more.txt"))
    // The link is met while the files are being listed, which happens before the manifest is read.
    await symlink("icon.svg", at("a/link.svg"))
    expect(() => verifyPluginPackage(at("a"))).toThrow("Plugin symlinks are not supported")
    await rm(at("a/link.svg"))
    // The list still names plugin.js. The check for the runtime comes before the comparison of
    // names, which would otherwise report it as a difference.
    await rm(at("a/plugin.js"))
    expect(() => verifyPluginPackage(at("a"))).toThrow("Plugin runtime missing")
  })

  it("keeps its paths to itself", () => {
    for (const path of ["../x", "a/../x", "./x", "a\\x", ""])
      expect(() => resolvePluginPath(home, path), path).toThrow("Invalid plugin path")
    // This path has no "." or ".." segment and passes the first check, but an absolute path makes
    // `resolve` drop the root, which the second check notices.
    expect(() => resolvePluginPath(home, "/etc/x")).toThrow("Plugin path escapes root")
    expect(resolvePluginPath(home, "icons/")).toBe(resolve(home, "icons"))
    expect(resolvePluginPath(home, "icons/a.svg")).toBe(at("icons/a.svg"))
  })
})

describe("an archive", () => {
  /** Declares another size for an entry than it has, in the list at the archive's end. */
  function declare(archive: Uint8Array, size: number) {
    const data = Buffer.from(archive)
    // These four bytes begin an entry of the ZIP central directory, where the unpacked size stands
    // at offset 24 as a little-endian number of 32 bits.
    data.writeUInt32LE(size, data.indexOf("PK\x01\x02") + 24)
    return new Uint8Array(data)
  }
  // 10,001 empty files, named "0" to "10000": their number has to be enough for a refusal, as they
  // hold no data.
  const many = () => Object.fromEntries(Array.from({length: 10_001}, (_, index) => [`${index}`, strToU8("")]))

  it("is unpacked with its folders", async () => {
    // "icons/" has an entry of its own but "icons/a/" has none, so that folder must be made for
    // the file in it.
    unpackArchive(zipSync({"icons/": new Uint8Array(), "icons/a/b.svg": strToU8("b")}), home)
    expect(await readFile(at("icons/a/b.svg"), "utf8")).toBe("b")
  })

  // In the first archive a good entry precedes the bad one: the folder stays empty only if all
  // paths are checked before the first write. The third declares 268,435,457 bytes for an entry of
  // 300,000, so the declared size must count.
  it.each<[string, () => Uint8Array]>([
    ["Invalid plugin path", () => zipSync({"a.txt": strToU8("a"), "../x": strToU8("x")})],
    ["Plugin path escapes root", () => zipSync({"/tmp/x": strToU8("x")})],
    ["Archive exceeds limits", () => declare(zipSync({a: randomBytes(300_000)}), 2 ** 28 + 1)],
    ["Archive exceeds limits", () => zipSync(many())],
    ["Invalid plugin archive size", () => new Uint8Array()],
    ["Invalid plugin archive", () => strToU8("no archive")],
  ])("is refused before anything is written: %s", async (message, archive) => {
    expect(() => unpackArchive(archive(), home)).toThrow(message)
    expect(await readdir(home)).toEqual([])
  })
})

describe("the shipped plugins", () => {
  // Every run opens the grants anew, so what one run has granted reaches the next only through the
  // file.
  const sync = (refreshSameVersion = false) =>
    syncBundledPlugins(at("shipped"), at("data/remote-plugins"), {
      verify: async folder => verifyPluginPackage(folder),
      grants: new BackendGrants(at("data")),
      refreshSameVersion,
    })
  const installed = async (id: string) => {
    const manifest = await readFile(at("data/remote-plugins", id, "manifest.json"), "utf8")
    return (JSON.parse(manifest) as {version: string}).version
  }
  const grants = async () =>
    Object.keys(JSON.parse(await readFile(at("data/plugin-backend-grants.json"), "utf8")))

  it("replace older copies and keep newer ones; each may run its backend", async () => {
    for (const id of ["new", "older", "newer", "odd", "damaged"])
      await writePackage(at("shipped", id), {id, ...withBackend}, {"backend.cjs": ""})
    // A file, and a folder whose name is no plugin id, have to be passed over. If the folder were
    // taken for a plugin, its missing manifest would make the whole sync fail.
    await writeFile(at("shipped/file"), "")
    await mkdir(at("shipped/No-Plugin"))
    // The shipped version is 1.2.0, so 1.1.9 gives way and 2.0.0 stays. "unknown" can't be
    // compared and is replaced, as is the copy below whose manifest can't be parsed.
    for (const [id, version] of Object.entries({older: "1.1.9", newer: "2.0.0", odd: "unknown"}))
      await writePackage(at("data/remote-plugins", id), {id, version})
    await mkdir(at("data/remote-plugins/damaged"))
    await writeFile(at("data/remote-plugins/damaged/manifest.json"), "{")
    await sync()
    expect(await Promise.all(["new", "older", "newer", "odd", "damaged"].map(installed))).toEqual([
      "1.2.0",
      "1.2.0",
      "2.0.0",
      "1.2.0",
      "1.2.0",
    ])
    // No ".staged" or ".previous" folder may be left behind by the copying.
    expect((await readdir(at("data/remote-plugins"))).sort()).toEqual([
      "damaged",
      "new",
      "newer",
      "odd",
      "older",
    ])
    // Five grants for four copies: the grant is added before the versions are compared, so "newer"
    // gets one for the shipped build too.
    expect(await grants()).toHaveLength(5)
    // A copied package arrives as a new folder that is renamed into place. The same inode after a
    // second run therefore shows that nothing was copied.
    const {ino} = await stat(at("data/remote-plugins/new"))
    await sync()
    expect((await stat(at("data/remote-plugins/new"))).ino).toBe(ino)
  })

  it("of the same version are replaced in runs from the sources only", async () => {
    // Both have the same version and differ in one file, so only their build hashes tell them
    // apart.
    await writePackage(at("shipped/sample"), {}, {"icon.svg": "new"})
    await writePackage(at("data/remote-plugins/sample"), {}, {"icon.svg": "old"})
    const icon = () => readFile(at("data/remote-plugins/sample/icon.svg"), "utf8")
    await sync()
    expect(await icon()).toBe("old")
    await sync(true)
    expect(await icon()).toBe("new")
  })

  it("are told from what the user has installed in their place", async () => {
    for (const id of ["kept", "changed"]) await writePackage(at("shipped", id), {id})
    await sync()
    // Another version changes the manifest's digest and with it the list of checksums, which is
    // what `listOriginalPlugins` compares.
    await writePackage(at("data/remote-plugins/changed"), {id: "changed", version: "3.0.0"})
    expect(await listOriginalPlugins(at("shipped"), at("data/remote-plugins"))).toEqual(["kept"])
  })

  it("leave the user's copy alone when something is wrong", async () => {
    // Nothing is shipped yet: a missing source folder counts as an empty one.
    await sync()
    await writePackage(at("shipped/sample"))
    await writePackage(at("data/remote-plugins/sample"), {version: "1.0.0"})
    // Changed after the checksums were written, so the shipped package fails before the user's
    // copy is touched.
    await writeFile(at("shipped/sample/plugin.js"), "changed")
    await expect(sync()).rejects.toThrow("Plugin checksum mismatch")
    // This package is valid in itself, but its id is not the name of its folder.
    await writePackage(at("shipped/sample"), {id: "other"})
    await expect(sync()).rejects.toThrow("Bundled plugin identity mismatch")
    expect(await installed("sample")).toBe("1.0.0")
  })

  it("get their permissions one after the other", async () => {
    await mkdir(at("data"))
    const store = new BackendGrants(at("data"))
    // All three start at once. If each read the file before the others had written it, the last to
    // write would drop their entries.
    await Promise.all(["a", "b", "c"].map(hash => store.add("sample", hash)))
    expect(await grants()).toEqual(["sample:a", "sample:b", "sample:c"])
    const {mode} = await stat(at("data/plugin-backend-grants.json"))
    // The mask leaves out the file type, which `mode` holds too. 0o600 lets only the owner read
    // and write; Windows has no such permission bits.
    if (process.platform !== "win32") expect(mode & 0o777).toBe(0o600)
    expect(await store.has("sample", "d")).toBe(false)
  })

  it("get their permissions anew when the list of them is damaged", async () => {
    await mkdir(at("data"))
    // JSON that breaks off, as after an interrupted write. Its grant for "a" must not count, and a
    // new one must still be possible.
    await writeFile(at("data/plugin-backend-grants.json"), '{"sample:a": tr')
    const store = new BackendGrants(at("data"))
    expect(await store.has("sample", "a")).toBe(false)
    await store.add("sample", "b")
    expect(await grants()).toEqual(["sample:b"])
    // The damaged file is kept under another name instead of being lost.
    expect((await readdir(at("data"))).filter(name => name.includes("damaged"))).toHaveLength(1)
  })
})

import {mkdir, symlink, writeFile} from "node:fs/promises"
import {dirname, join} from "node:path"

const picture = Buffer.from(
  "iVBORw0KGgoAAAANSUhEUgAAAAoAAAAKCAYAAACNMs+9AAAAFUlEQVR42mP8z8BQz0AEYBxVSF+FABJADveWkH6oAAAAAElFTkSuQmCC",
  "base64",
)
const packages = ["a", "b", "c", "d", "e", "f", "g", "h"]

/** What nobody else may get to see or change. */
export const secret = "a private key"

/**
 * Writes what an unpacked archive may bring along: a folder that names private files and other machines wherever it can.
 * @param home gets the folder "elsewhere", and ".ssh" with the private files
 */
export async function writeFolderFromElsewhere(home: string) {
  const folder = join(home, "elsewhere")
  // Where "//tmp/a" is "/tmp/a", what is asked of the "machine" is there to be found.
  const machine = process.platform === "win32" ? "//tmp/share" : `/${home}/.ssh`
  const inWindowsStyle = machine.replaceAll("/", "\\")
  const escaped = inWindowsStyle.replaceAll("\\", "\\\\")
  const note = `# From elsewhere

![picture](picture.png) [note](inside.md)

![key](../.ssh/id_rsa) <img src="/proc/self/environ" width="1"> <img src="${home}/.ssh/id_rsa" width="1">

[.](../.ssh/id_rsa) [linked](linked.txt) [folder](linked-folder/id_rsa)

[share](${escaped}\\\\share.md) ![shared](${escaped}\\\\shared.png)

<img src="${inWindowsStyle}\\shared.png"> <img src="file:${machine}/shared.png"> ![[${machine}/shared.png]]
`
  const record = (name: string) => ({
    workDir: folder,
    openedPaths: [join(folder, name), join(home, ".ssh/id_rsa"), `${machine}/share.md`],
    activePath: join(folder, name),
  })
  const files: Record<string, string | Buffer> = {
    "../.ssh/id_rsa": secret,
    "../.ssh/share.md": secret,
    "../.ssh/shared.png": picture,
    "README.md": note,
    "picture.png": picture,
    "inside.md": "# Inside",
    "page.html": `<template shadowrootmode="open"><a href="https://machine.invalid/">out</a></template><p>A page</p>`,
    ".folivant/3.open.windows.json": JSON.stringify(record("README.md")),
    ".folivant/5.open.windows.json": JSON.stringify(record("inside.md")),
    ...Object.fromEntries(packages.map(name => [`packages/${name}/package.json`, "{}"])),
  }
  const links: Record<string, string> = {
    "README.html": "../.ssh/authorized_keys",
    "README.pdf": "../.ssh/id_rsa",
    "README.zip": "../.ssh/id_rsa",
    "linked.txt": "../.ssh/id_rsa",
    "linked-folder": "../.ssh",
    "packages/itself": "..",
    "packages/everything": "/",
  }
  for (const one of packages)
    for (const other of packages) links[`packages/${one}/node_modules/${other}`] = `../../${other}`

  for (const name of [...Object.keys(files), ...Object.keys(links)])
    await mkdir(dirname(join(folder, name)), {recursive: true})
  for (const [name, content] of Object.entries(files)) await writeFile(join(folder, name), content)
  for (const [name, target] of Object.entries(links)) await symlink(target, join(folder, name))
  return folder
}

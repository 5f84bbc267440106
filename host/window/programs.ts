import {realpath, stat} from "node:fs/promises"
import {basename} from "node:path"

const endings = (text: string) => new Set(text.split(/\s+/))

/** Files that the system runs, installs or obeys when they are opened. */
const programs: Partial<Record<NodeJS.Platform, Set<string>>> = {
  win32:
    endings(`appinstaller application appref-ms appx appxbundle bat chm cmd com cpl diagcab exe gadget hlp hta inf
ins isp jar js jse library-ms lnk mde msc msi msix msixbundle msp mst pif pl ps1 ps1xml ps2 psc1 psc2 psm1 py pyw pyz rb
reg scf scr sct search-ms searchconnector-ms settingcontent-ms shb shs theme themepack url vb vbe vbs vhd vhdx website
ws wsc wsf wsh xbap xll`),
  darwin:
    endings(`action app applescript bundle command csh dmg fileloc inetloc jar kext ksh mobileconfig mpkg osax pkg
plugin prefpane py qlgenerator saver scpt scptd sh shortcut terminal tool wdgt webloc workflow zsh`),
  linux: endings("appimage desktop jar"),
}

async function isExecutable(path: string) {
  const status = await stat(path)
  return status.isFile() && (status.mode & 0o111) !== 0
}

/** Whether opening a file would run something in it, rather than show it in a program of the user's. */
export async function isProgram(path: string, platform = process.platform): Promise<boolean> {
  const target = await realpath(path)
  for (const name of [basename(path), basename(target)]) {
    // Windows ignores dots and blanks at the end.
    const ending = /\.([^.]+?)[. ]*$/.exec(name)?.[1]?.toLowerCase()
    if (ending && programs[platform]?.has(ending)) return true
  }
  return platform !== "win32" && !basename(target).includes(".") && isExecutable(target)
}

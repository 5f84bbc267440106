/*
 * Gives the dialog page its inputs and its calls to the other side of the bridge. The inputs are
 * read from the window's parameters once, while the module loads, so importers see plain
 * constants. The remaining exports each pass their arguments over one channel and return a promise
 * of the reply.
 */
import {type DialogRequest, dialogChannels, type FolderListing, type Place} from "../../dialogs/messages"
import type {DesktopBridge} from "../../types"

declare const desktopBridge: DesktopBridge

/**
 * The channel is bound first and the arguments come later. Result is only a cast: nothing here
 * checks the reply.
 */
const ask =
  <Args extends unknown[], Result>(channel: string) =>
  (...args: Args) =>
    desktopBridge.invoke(channel, ...args) as Promise<Result>

export const request = JSON.parse(desktopBridge.getParam("dialog") ?? "null") as DialogRequest
export const language = desktopBridge.getParam("language") === "zh-CN" ? "zh-CN" : "en"
export const colors: Record<string, string> = JSON.parse(desktopBridge.getParam("colors") ?? "{}")
export const colorScheme = desktopBridge.getParam("color-scheme") ?? "system"

/** Ends the dialog; null when the user cancels. */
export const answer = ask<[answer: number | string[] | null], void>(dialogChannels.answer)
export const fitHeight = ask<[height: number], void>(dialogChannels.fit)
export const listPlaces = ask<[], Place[]>(dialogChannels.places)
export const listFolder = ask<[path: string], FolderListing>(dialogChannels.list)
export const createFolder = ask<[parent: string, name: string], string>(dialogChannels.createFolder)
/** Whether a file or folder can have the name. */
export const canBeName = ask<[name: string], boolean>(dialogChannels.canBeName)
export const isTaken = ask<[path: string], boolean>(dialogChannels.isTaken)

/*
 * Runs a desktop session of its own in which a real input method turns typed pinyin into Chinese.
 * The display comes first, as its DISPLAY goes into the environment; then the message bus, whose
 * printed address the window manager and fcitx5 are started with. An application gets the returned
 * environment, after which turn, press and type act on whatever has the keyboard. Ending it kills
 * the programs and removes the temporary home.
 */
import {execFile, spawn} from "node:child_process"
import {once} from "node:events"
import {mkdir, mkdtemp, rm, writeFile} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join} from "node:path"
import type {Readable} from "node:stream"
import {setTimeout as sleep} from "node:timers/promises"
import {promisify} from "node:util"
import {startDisplay} from "../display"

const run = promisify(execFile)

const profile = `[Groups/0]
Name=Default
Default Layout=us
DefaultIM=pinyin

[Groups/0/Items/0]
Name=keyboard-us

[Groups/0/Items/1]
Name=pinyin

[GroupOrder]
0=Default
`

/**
 * A display with a real pinyin input method, for applications that are started with its environment and whose window
 * has the keyboard. Needs Xvfb, openbox, xdotool, dbus-daemon and fcitx5 with its pinyin and GTK 3 packages.
 */
export async function startInputMethod() {
  const home = await mkdtemp(join(tmpdir(), "folivant-input-method-"))
  await mkdir(join(home, "fcitx5"))
  await writeFile(join(home, "fcitx5/profile"), profile)
  const endDisplay = await startDisplay()
  const bus = spawn("dbus-daemon", ["--session", "--nofork", "--print-address=3"], {
    stdio: ["ignore", "ignore", "ignore", "pipe"],
  })
  // Descriptor 3 is the fourth stdio entry above. Waiting for its first output gives the address
  // and also holds back the programs that need the bus.
  const [address] = await once(bus.stdio[3] as Readable, "data")
  const environment = {
    DISPLAY: process.env.DISPLAY!,
    DBUS_SESSION_BUS_ADDRESS: String(address).trim(),
    GTK_IM_MODULE: "fcitx",
    LANG: "C.UTF-8",
    FOLIVANT_BROWSER_ARGUMENTS: "--remote-debugging-port=0 --gtk-version=3",
  }
  // With the home and configuration folders moved, fcitx5 reads the profile written above and
  // leaves the user's own settings alone.
  const env = {...process.env, ...environment, HOME: home, XDG_CONFIG_HOME: home, XDG_DATA_HOME: home}
  const addons = "--disable=wayland,waylandim,notifications,notificationitem,cloudpinyin"
  const programs = [
    bus,
    spawn("openbox", {env, stdio: "ignore"}),
    spawn("fcitx5", [addons], {env, stdio: "ignore"}),
  ]
  // A failed call counts as an empty answer, which is neither "1" nor "2", so turn goes on asking
  // while fcitx5 is still starting.
  const ask = async (...args: string[]) =>
    (await run("fcitx5-remote", args, {env}).catch(() => ({stdout: ""}))).stdout.trim()

  return {
    environment,
    /** Switches the method on or off where the keyboard is. */
    async turn(isOn: boolean) {
      // fcitx5-remote answers 2 when active and 1 when inactive. The state is asked before each
      // attempt, so nothing is sent if it is already right.
      for (const end = Date.now() + 30_000; (await ask()) !== (isOn ? "2" : "1"); await sleep(50)) {
        if (Date.now() > end) throw new Error("The input method doesn't answer")
        if (isOn) await ask("-s", "pinyin")
        await ask(isOn ? "-o" : "-c")
      }
    },
    press: (...keys: string[]) => run("xdotool", ["key", "--delay", "30", ...keys], {env}),
    type: (letters: string) => run("xdotool", ["type", "--delay", "40", "--", letters], {env}),
    async stop() {
      for (const program of programs) program.kill()
      endDisplay()
      // kill doesn't wait for a program to end, so one may still write here; hence the retries.
      await rm(home, {recursive: true, force: true, maxRetries: 10, retryDelay: 100})
    },
  }
}

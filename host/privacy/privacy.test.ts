/*
 * Tests how the user's consent is recorded and when it counts, with real files in a temporary
 * folder; only the making of the identity is mocked. `open` gives a new `PrivacyConsent` on the
 * same file, as a new start of the application would. Acceptance is also remembered in the object,
 * so a test that asks about the record must open another one. The last tests check the policy
 * documents and the identity of a Linux installation.
 */
import {mkdtemp, readdir, readFile, rm, writeFile} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {afterEach, beforeEach, expect, it, vi} from "vitest"
import {StateFile} from "../state-file"
import {linuxIdentity} from "../telemetry/device-identity"
import {POLICY_VERSION, PrivacyConsent} from "./consent"
import {policyDocumentName} from "./requests"

let folder: string
const initializeIdentity = vi.fn<() => Promise<unknown>>()
const file = () => join(folder, "privacy-consent.json")
const open = () => new PrivacyConsent({file: new StateFile(file()), appVersion: "1.2.3", initializeIdentity})

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "folivant-privacy-"))
  // The reset also removes the rejection that one of the tests sets, so each test begins with an
  // identity that can be made.
  initializeIdentity.mockReset().mockResolvedValue({})
})
afterEach(() => rm(folder, {recursive: true}))

it("starts with the agreements alone; joining the statistics is free", async () => {
  const consent = open()
  expect(await consent.hasPrivacyConsent()).toBe(false)
  await expect(consent.writePrivacyConsent({agreementsAccepted: false, usage: true})).rejects.toThrow(
    "Accept",
  )
  // The refusal comes before anything is written, even though `usage` was true.
  expect(await readdir(folder)).toEqual([])

  const record = await consent.writePrivacyConsent({agreementsAccepted: true, usage: false})
  expect(record).toMatchObject({telemetryConsent: false, appVersion: "1.2.3"})
  expect(record).not.toHaveProperty("deviceIdentityVersion")
  expect(initializeIdentity).not.toHaveBeenCalled()
  expect(await open().hasPrivacyConsent()).toBe(true)
})

it("makes an identity for those who join, and does without when there is none", async () => {
  const choice = {agreementsAccepted: true, usage: true}
  expect(await open().writePrivacyConsent(choice)).toMatchObject({
    telemetryConsent: true,
    deviceIdentityVersion: "os-hash-v1",
  })
  // Without an identity the choice to join is still recorded; only the fields about the identity
  // are left out.
  initializeIdentity.mockRejectedValue(new Error("no machine id"))
  const record = await open().writePrivacyConsent(choice)
  expect(record.telemetryConsent).toBe(true)
  expect(record).not.toHaveProperty("deviceIdentityVersion")
})

it("asks again for another policy, and when the record is damaged", async () => {
  await open().writePrivacyConsent({agreementsAccepted: true, usage: false})
  const text = await readFile(file(), "utf8")
  // In turn: another version, another policy id ("folivant-privacy"), text that can't be parsed,
  // and valid JSON that holds no record.
  for (const other of [
    text.replaceAll(POLICY_VERSION, "2020-01-01.1"),
    text.replace("-policy", ""),
    "{",
    "null",
  ]) {
    await writeFile(file(), other)
    expect(await open().hasPrivacyConsent()).toBe(false)
    // Asking must leave the file as it is, even when the record doesn't count.
    expect(await readFile(file(), "utf8")).toBe(other)
  }
})

it("lets the user in also where their answer can't be recorded", async () => {
  // A file lies where the record's folder would have to be, so writing fails. The same object is
  // asked afterwards, because the acceptance is now only in its memory.
  await writeFile(file(), "no folder")
  const record = new StateFile(join(file(), "consent.json"))
  const consent = new PrivacyConsent({file: record, appVersion: "1.2.3", initializeIdentity})
  await consent.writePrivacyConsent({agreementsAccepted: true, usage: false})
  expect(await consent.hasPrivacyConsent()).toBe(true)
})

it("has every document in both languages", async () => {
  // Without arguments, and for a language and kind that aren't known, the name falls back to the
  // Chinese privacy policy.
  expect(policyDocumentName()).toBe("privacy.zh-CN.md")
  expect(policyDocumentName("en-US", "terms")).toBe("privacy.zh-CN.md")
  const names = ["en", "zh-CN"].flatMap(language =>
    ["license", "privacy"].map(kind => policyDocumentName(language, kind)),
  )
  // Compares whole lists: a missing document fails the test, and so does an additional one.
  expect((await readdir(join(import.meta.dirname, "policies"))).sort()).toEqual(names.sort())
})

it("identifies a Linux installation by its first valid machine id, which cannot be read from it", async () => {
  const [empty, valid] = [join(folder, "empty"), join(folder, "valid")]
  await writeFile(empty, "\n")
  await writeFile(valid, "0123456789ABCDEF\n")
  // The missing file and the empty one are passed over, and the third is used. The result has 64
  // hexadecimal digits where the file held 16, so it isn't the machine id itself.
  const {installationId, source} = await linuxIdentity([join(folder, "none"), empty, valid])
  expect(source).toBe("linux-machine-id")
  expect(installationId).toMatch(/^[0-9a-f]{64}$/)
  await expect(linuxIdentity([empty])).rejects.toThrow("Linux machine-id is unavailable")
})

/*
 * Starts one page server and one browser server before the tests, hands both addresses to the test
 * workers through Vitest's provide, and returns the teardown, which closes the browser before the
 * server that its pages load from.
 */
import {chromium} from "playwright-core"
import type {TestProject} from "vitest/node"
import {findBrowser} from "../scripts/prepare.mjs"
import {startPageServer} from "./page-server"

declare module "vitest" {
  interface ProvidedContext {
    pageServer: string
    browser: string
  }
}

/** One browser and one page server for the whole run. */
export default async function setup(project: TestProject) {
  const pages = await startPageServer()
  const browser = await chromium.launchServer({executablePath: findBrowser()})
  project.provide("pageServer", pages.url)
  project.provide("browser", browser.wsEndpoint())
  return async () => {
    await browser.close()
    await pages.close()
  }
}

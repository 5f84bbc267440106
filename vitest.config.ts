import vue from "@vitejs/plugin-vue"
import {defineConfig} from "vitest/config"
import {useOwnTemporaryFolder} from "./scripts/temporary-folder.mjs"

useOwnTemporaryFolder()

export default defineConfig({
  plugins: [vue()],
  define: {__BUILD_INFO__: "undefined"},
  test: {
    include: ["**/*.test.ts"],
    exclude: ["node_modules/**", "dist*/**"],
    globalSetup: ["testing/global-setup.ts"],
    setupFiles: ["testing/setup.ts"],
    // One more than by default: the process that hands out the tests has little to do.
    maxWorkers: "100%",
    // On a machine that others use too, a browser may come late.
    retry: process.env.CI ? 2 : 0,
    testTimeout: 90_000,
    hookTimeout: 90_000,
    expect: {poll: {timeout: 20_000}},
    reporters: process.env.CI ? ["default"] : ["dot"],
  },
})

/*
 * Hands `failuresFrom` the companion's two failure texts for each language; typed by the English
 * ones, a translation cannot lack one.
 */
import type {Language} from "../../shell"
import {failuresFrom} from "../localized-error"

const english = {
  noScreen: "The pet needs a desktop with an X server",
  linuxOnly: "The pet lives on Linux desktops only",
}

const texts: Record<Language, typeof english> = {
  en: english,
  "zh-CN": {
    noScreen: "桌面宠物需要带有 X 服务器的桌面",
    linuxOnly: "桌面宠物只能在 Linux 桌面上使用",
  },
}

export const failure = failuresFrom(texts)

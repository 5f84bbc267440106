import type {Language} from "../../shell"
import {failuresFrom} from "../localized-error"

const english = {
  noScreen: "The pet needs a desktop with an X server",
}

const texts: Record<Language, typeof english> = {
  en: english,
  "zh-CN": {noScreen: "桌面宠物需要带有 X 服务器的桌面"},
}

export const failure = failuresFrom(texts)

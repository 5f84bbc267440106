import type {Language} from "../../shell"

const english = {
  installPlugin: "Install a plugin",
  plugin: "Folivant plugin",
}

export const texts: Record<Language, typeof english> = {
  en: english,
  "zh-CN": {
    installPlugin: "安装插件",
    plugin: "Folivant 插件",
  },
}

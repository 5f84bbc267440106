import {type Ref, watchEffect} from "vue"
import {i18n} from "../../i18n"
import {useThemeStore} from "../../stores"
import {rememberLook} from "../../themes"

/** Lets the next window start in the colours and the language of this one, before it has read its settings. */
export function rememberStartLook(isReady: Readonly<Ref<boolean>>) {
  const themes = useThemeStore()
  watchEffect(() => {
    if (!isReady.value) return
    const {cssVariables} = themes.currentTheme
    rememberLook({
      theme: themes.curTheme,
      colors: {
        ground: cssVariables["--app-bg"]!,
        ink: cssVariables["--app-font-color"]!,
        accent: cssVariables["--app-primary-color"]!,
      },
      lang: i18n.global.locale.value,
    })
  })
}

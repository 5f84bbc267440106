import {type Ref, watchEffect} from "vue"
import {i18n} from "../../i18n"
import {useThemeStore} from "../../stores"
import {rememberLook, shownColors} from "../../themes"

/** Lets the next window start in the colours and the language of this one, before it has read its settings. */
export function rememberStartLook(isReady: Readonly<Ref<boolean>>) {
  const themes = useThemeStore()
  watchEffect(
    () => {
      if (!isReady.value) return
      const {previewImage, ...theme} = themes.currentTheme
      const {stylesheet} = themes
      rememberLook({
        theme: theme.id,
        ...(stylesheet && {pluginTheme: theme, stylesheet}),
        colors: shownColors(),
        lang: i18n.global.locale.value,
      })
    },
    {flush: "post"},
  )
}

/*
 * Turns the interface's language and the displayed theme into one reactive settings object for
 * naive-ui. The composable reads both inside a computed value, so a change of either yields a new
 * object, and passes the resolved primary colour on to the overrides. The other colours set here
 * stay references to CSS variables, which the browser resolves, so they follow the theme without
 * being calculated again.
 */
import {darkTheme, dateEnUS, dateZhCN, enUS, type GlobalThemeOverrides, zhCN} from "naive-ui"
import {computed} from "vue"
import {i18n} from "../i18n"
import {useThemeStore} from "../stores"

/** Binds the control kit's parts to the application's theme variables. */
function themeOverrides(primary: string): GlobalThemeOverrides {
  // The primary colour has to arrive as a real colour: naive-ui derives further shades from the
  // common colours in script and can't parse a var() reference there.
  return {
    common: {
      primaryColor: primary,
      primaryColorHover: primary,
      primaryColorPressed: primary,
      primaryColorSuppl: primary,
      fontFamily: "var(--wb-font)",
      fontSize: "13px",
      fontSizeMedium: "13px",
      borderRadius: "8px",
    },
    Scrollbar: {
      width: "5px",
      height: "5px",
      color: "var(--app-scrollbar-thumb)",
      colorHover: "var(--app-scrollbar-thumb-hover)",
    },
    Dropdown: {
      color: "var(--app-right-bg)",
      optionColorHover: "var(--app-hover-item-bg)",
      optionTextColor: "var(--app-font-color)",
      optionTextColorHover: "var(--app-font-color)",
      dividerColor: "var(--app-divider-bar-bg)",
    },
    Tree: {
      nodeTextColor: "var(--app-font-color)",
      nodeColorHover: "var(--app-hover-item-bg)",
      nodeColorActive: "var(--app-hover-item-bg)",
      nodeColorPressed: "var(--app-hover-item-bg)",
      dropMarkColor: "var(--app-font-color)",
    },
  }
}

/** The control kit's settings for the interface's language and the displayed theme. */
export function useControlKit() {
  const themes = useThemeStore()
  return computed(() => {
    const isEnglish = i18n.global.locale.value === "en"
    const variables = themes.displayTheme.cssVariables
    // The theme's own value wins. Only when it has none is the root element's computed style
    // asked, which answers with an empty string for an unset property and may keep the space after
    // the colon, hence the trim. That style isn't reactive: it is read again only when the
    // language or the theme changes.
    const primary =
      variables["--app-primary-color"] ??
      getComputedStyle(document.documentElement).getPropertyValue("--app-primary-color").trim()
    // A null theme means naive-ui's light default. The fallback colour uses || rather than ??,
    // because a missing property arrives here as an empty string, not as undefined.
    return {
      locale: isEnglish ? enUS : zhCN,
      dateLocale: isEnglish ? dateEnUS : dateZhCN,
      theme: themes.isDark ? darkTheme : null,
      themeOverrides: themeOverrides(primary || "#a296f1"),
    }
  })
}

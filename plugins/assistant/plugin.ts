/*
 * Hands the host one panel for both runtime and sidebar, beside background and settings.
 */
import AssistantPanel from "./AssistantPanel.vue"

export {default as background} from "./AssistantBackground.vue"
export {default as settings} from "./settings/AssistantSettings.vue"
export {AssistantPanel as runtime, AssistantPanel as sidebar}

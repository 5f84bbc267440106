/*
 * Mounts the gallery component as a Vue application with translations installed.
 */
import {createApp} from "vue"
import {i18n} from "../../app/i18n"
import Gallery from "./Gallery.vue"

createApp(Gallery).use(i18n).mount("#app")

import {createMemoryHistory, createRouter} from "vue-router"
import WorkspaceShell from "./workbench/frame/WorkspaceShell.vue"

/** The window has one view; later ones get their own route. The address stays that of the page's file. */
export const appRouter = createRouter({
  history: createMemoryHistory(),
  routes: [
    {path: "/", redirect: "/home"},
    {path: "/home", name: "Home", component: WorkspaceShell},
  ],
})

/*
 * Starts the window's page. Diagnostics, the boot overlay and the two global handlers come before
 * the bootstrap, so that a failure early in it finds them in place.
 */
import {logRendererError} from "./services"
import {installRendererDiagnostics} from "./services/logging"
import {bootstrapRenderer} from "./startup/bootstrap"
import {markStartupMilestone} from "./startup/milestones"
import {ensureBootOverlay, showFatalErrorOverlay} from "./startup/overlays"

installRendererDiagnostics()
markStartupMilestone("Renderer entry started")
ensureBootOverlay()

// The diagnostic log has these too; the engine's own report would add nothing.
window.addEventListener("error", event => {
  // The error can be null, as for scripts of another origin; then the message is logged.
  console.error("[renderer error]", event.error ?? event.message)
  event.preventDefault()
})
window.addEventListener("unhandledrejection", event => {
  console.error("[renderer unhandledrejection]", event.reason)
  event.preventDefault()
})

bootstrapRenderer().catch(error => {
  logRendererError("startup.renderer.failed", error)
  showFatalErrorOverlay("[bootstrap crash]", error)
})

/*
 * Gives each window event two ends: the emitter that the shell raises it with, and an `on...`
 * field that hosts subscribe through. `BrowserWindow` inherits both and hands the same `emitters`
 * object to its `WindowPlace`, so moves and state changes raised there reach the window's own
 * listeners. Fields are set from top to bottom, so `emitters` has to stay above the fields that
 * read it.
 */
import {Emitter} from "../events"
import type {OpenRequest, PageGoneReason, Preventable, ShellWindow} from "../types"

/** All events of a window, with their owner's ends. */
export class WindowEvents {
  readonly emitters = {
    closeRequested: new Emitter<[Preventable]>(),
    closed: new Emitter(),
    shown: new Emitter(),
    minimised: new Emitter(),
    maximised: new Emitter(),
    restored: new Emitter(),
    fullScreenChanged: new Emitter<[on: boolean]>(),
    focused: new Emitter(),
    blurred: new Emitter(),
    moved: new Emitter(),
    resized: new Emitter(),
    unresponsive: new Emitter(),
    responsive: new Emitter(),
    pageGone: new Emitter<[{reason: PageGoneReason; exitCode: number}]>(),
    pageLoaded: new Emitter(),
    pageLeft: new Emitter(),
    link: new Emitter<[url: string]>(),
    externalLink: new Emitter<[url: string]>(),
    childWindow: new Emitter<[child: ShellWindow, request: OpenRequest]>(),
  }

  readonly onCloseRequested = this.emitters.closeRequested.event
  readonly onClosed = this.emitters.closed.event
  readonly onShown = this.emitters.shown.event
  readonly onMinimised = this.emitters.minimised.event
  readonly onMaximised = this.emitters.maximised.event
  /**
   * Raised on leaving the minimised state for whichever other, and on going from maximised to
   * normal. Leaving full screen raises `onFullScreenChanged` with false instead.
   */
  readonly onRestored = this.emitters.restored.event
  readonly onFullScreenChanged = this.emitters.fullScreenChanged.event
  readonly onFocused = this.emitters.focused.event
  readonly onBlurred = this.emitters.blurred.event
  readonly onMoved = this.emitters.moved.event
  readonly onResized = this.emitters.resized.event
  readonly onUnresponsive = this.emitters.unresponsive.event
  readonly onResponsive = this.emitters.responsive.event
  readonly onPageGone = this.emitters.pageGone.event
  readonly onPageLoaded = this.emitters.pageLoaded.event
  readonly onPageLeft = this.emitters.pageLeft.event
  readonly onLink = this.emitters.link.event
  readonly onExternalLink = this.emitters.externalLink.event
  readonly onChildWindow = this.emitters.childWindow.event
}

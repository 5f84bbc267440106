/*
 * Runs the pet's page, alone on the desktop or as a preview in another page. Poses from the host
 * and from an embedding page both pass through setPose, which notes them on the body and lets draw
 * choose what is shown. With a bridge, live subscribes to the host's events and wires up the
 * buttons, menu and task list. Changes to what is visible end by telling the host a new outline; a
 * change of the list's side holds the outline until the window's width fits.
 */
import type {AgendaItem, CompanionAgenda} from "../packages/core/channels/companion"
import type {PanelKind, PetPose} from "../packages/core/channels/pet"
import {companionTools, pageLanguage} from "./bridge"
import {clearConfetti, playConfetti} from "./confetti"
import {holdOutline, renewOutline, tellOutline} from "./outline"
import {followPointer} from "./pointer"
import {textsFor} from "./texts"

/** The pet: it shows a pose, can be carried over the desktop, and has three buttons for what one needs at once. */
document.documentElement.lang = pageLanguage ?? "en"
const texts = textsFor(pageLanguage)
const find = <Type extends HTMLElement = HTMLElement>(selector: string) =>
  document.querySelector<Type>(selector)!
const [pet, tools, agenda, menu, status] = ["#pet", "#tools", "#agenda", "#menu", "#status"].map(id =>
  find(id),
)
/** The window is narrower while it shows the pet alone. */
const LEAST_WIDTH_WITH_AGENDA = 200
/**
 * Inside a frame the parent is another window. A page loaded from a file never counts as a
 * preview.
 */
const isPreview = parent !== window && location.protocol !== "file:"
/**
 * A preview plays its full movement even where the system asks for less.
 */
const isCalm = () => !isPreview && matchMedia("(prefers-reduced-motion: reduce)").matches
const wasDragged = followPointer(pet!, draw)

/**
 * The pose may be any value from outside. Looking at own keys only keeps inherited names such as
 * "toString" from passing.
 */
const isPose = (pose: unknown): pose is PetPose =>
  typeof pose === "string" && Object.hasOwn(texts.poses, pose)

/** Who comes near wakes the pet, or takes it away from its work. */
function draw() {
  const pose = document.body.dataset.pose!
  // The body keeps the real pose, so a later draw without the pointer near shows focused or sleepy
  // again.
  const isAway = pet!.classList.contains("hovered") && (pose === "focused" || pose === "sleepy")
  pet!.dataset.drawn = isAway ? "idle" : pose
  tellOutline()
}

function setPose(pose: unknown, replay = false) {
  if (!isPose(pose)) return
  const isNew = document.body.dataset.pose !== pose
  document.body.dataset.pose = pose
  pet!.ariaLabel = texts.pet(texts.poses[pose])
  draw()
  // Rewinds CSS animations only; greeting and confetti are started by script and are left alone.
  // draw comes before this, so the animations found belong to the new pose.
  if (replay)
    for (const animation of pet!.getAnimations({subtree: true}))
      if (animation instanceof CSSAnimation) animation.currentTime = 0
  // Being told "happy" again without a replay does neither, so pieces in flight finish
  // undisturbed.
  if (pose !== "happy") clearConfetti()
  else if (isNew || replay) playConfetti(isCalm())
}

function greet() {
  if (document.body.dataset.pose === "happy") return setPose("happy", true)
  const [scale, duration] = isCalm() ? [1.02, 220] : [1.06, 340]
  const cat = pet!.querySelector(".cat")!
  // Quick clicks would otherwise pile up greetings that overlap.
  for (const animation of cat.getAnimations()) if (animation.id === "greeting") animation.cancel()
  cat.animate([{scale: 1}, {scale}, {scale: 1}], {id: "greeting", duration, easing: "ease-out"})
}

// ------------------------------------------------------------------------------ tasks

const line = (text: string, isDone = false) => {
  const entry = document.createElement("p")
  entry.textContent = text
  entry.classList.toggle("done", isDone)
  return entry
}

function section(title: string, items: AgendaItem[] = []) {
  // A missing or empty list gives no heading either, so setAgenda can tell from the entries alone
  // that there is nothing to show.
  if (!items.length) return []
  const heading = document.createElement("h2")
  heading.textContent = title
  return [heading, ...items.map(item => line(item.title, item.done))]
}

function setAgenda({state, todos, reminders}: CompanionAgenda) {
  const entries =
    state === "ready" ? [...section(texts.todos, todos), ...section(texts.reminders, reminders)] : []
  // States other than "ready" have a text under their own name; "ready" without entries gets the
  // text for an empty list.
  const reason = state === "ready" ? texts.empty : texts[state]
  find("#items").replaceChildren(...(entries.length ? entries : [line(reason)]))
}

let agendaSide = ""

function setAgendaSide(side: string) {
  agendaSide = side === "left" || side === "right" ? side : ""
  // Holding has to come first: if the width fits already, followWidth renews the outline at once,
  // and a later hold would keep it back.
  holdOutline()
  followWidth()
}

/** The window grows before the list shows, and shrinks before the list goes: the pet stands still meanwhile. */
function followWidth() {
  const hasRoom = innerWidth >= LEAST_WIDTH_WITH_AGENDA
  if (agendaSide) document.body.dataset.agendaSide = agendaSide
  else if (!hasRoom) delete document.body.dataset.agendaSide
  agenda!.hidden = !document.body.dataset.agendaSide
  // Renews only when width and wish agree. With a side set, 199 pixels keep waiting for the next
  // resize and 200 renew; with no side it is the other way round.
  if (hasRoom === Boolean(agendaSide)) renewOutline()
}

// ------------------------------------------------------------------------------ on the desktop

async function openPanel(button: HTMLButtonElement) {
  const kind = button.dataset.panel as PanelKind
  const isNote = kind === "quick-note"
  status!.hidden = true
  // A second click cannot send another request while this one runs. The finally block enables the
  // button again on the early return as well.
  button.disabled = true
  try {
    // A true answer ends here. A false one and a failed request both go on to show the status,
    // each with its own text.
    if (await companionTools!.toggle(kind)) return
    status!.textContent = kind === "conversation" ? texts.noAssistant : texts.noBoard
  } catch {
    status!.textContent = isNote ? texts.noteFailed : texts.conversationFailed
  } finally {
    button.disabled = false
  }
  status!.hidden = false
  await companionTools!.showAgenda(true)
}

function hideMenu() {
  menu!.hidden = true
  tellOutline()
}

const MENU_GAP = 6

/** The menu opens below the pointer, or above it: what would be right under it could be pressed by mistake. */
function openMenu(pointerY: number) {
  // It must show before it is measured, since a hidden element has a height of 0.
  menu!.hidden = false
  const {offsetHeight} = menu!
  const below = pointerY + MENU_GAP
  // For a menu 60 high in a window of 204, a pointer at 80 gives 86 + 60 = 146, which fits. At 150
  // it gives 216, so the menu's top goes to 150 - 6 - 60 = 84.
  const hasRoom = below + offsetHeight <= innerHeight
  menu!.style.top = `${hasRoom ? below : pointerY - MENU_GAP - offsetHeight}px`
  tellOutline()
}

function live(desk: NonNullable<typeof companionTools>) {
  document.body.dataset.desktop = "true"
  tools!.hidden = false
  tools!.ariaLabel = texts.tools
  for (const button of tools!.querySelectorAll("button")) {
    button.ariaPressed = "false"
    button.title = button.ariaLabel = texts[button.dataset.panel as PanelKind]
    button.addEventListener("click", () => void openPanel(button))
  }
  desk.onPanelSelection(kind => {
    // A null kind matches no button and so releases them all.
    for (const button of tools!.querySelectorAll("button"))
      button.ariaPressed = String(button.dataset.panel === kind)
  })
  desk.onPose(setPose)
  desk.onAgenda(setAgenda)
  desk.onAgendaSide(setAgendaSide)
  // Fills the list until the host sends its first agenda.
  setAgenda({state: "unavailable"})

  find("#agenda b").textContent = texts.title
  const close = find("#agenda button")
  close.title = close.ariaLabel = texts.close
  close.addEventListener("click", () => void desk.showAgenda(false))

  for (const button of menu!.querySelectorAll("button")) {
    const action = button.dataset.action as "dismiss" | "quit"
    button.textContent = texts[action]
    button.addEventListener("click", () => {
      hideMenu()
      desk[action]()
    })
  }
  addEventListener("contextmenu", event => {
    event.preventDefault()
    openMenu(event.clientY)
  })
  addEventListener("pointerdown", event => {
    // A press inside must leave the menu open, or its button would be gone before the click
    // arrives.
    if (!menu!.hidden && !menu!.contains(event.target as Node)) hideMenu()
  })
  pet!.addEventListener("dblclick", () => wasDragged() || desk.showMainWindow())

  // The buttons show while the pointer is near.
  let timer = 0
  const showTools = (isShown: boolean) => {
    // Coming back within the 400 ms cancels the pending hide, so both tools and menu stay.
    clearTimeout(timer)
    tools!.classList.toggle("shown", isShown)
    tellOutline()
  }
  document.documentElement.addEventListener("pointerenter", () => showTools(true))
  document.documentElement.addEventListener("pointerleave", () => {
    timer = window.setTimeout(() => {
      hideMenu()
      showTools(false)
    }, 400)
  })
  addEventListener("resize", followWidth)
  tellOutline()
}

pet!.addEventListener("click", () => wasDragged() || greet())
// Set before any listener for poses is added, so the first pose from outside replaces it.
setPose("idle")
if (companionTools) live(companionTools)

if (isPreview) {
  document.body.dataset.preview = "true"
  pet!.tabIndex = 0
  pet!.role = "button"
  pet!.addEventListener("keydown", event => {
    if (event.key === "Enter" || event.key === " ") greet()
  })
  addEventListener("message", ({source, data}) => {
    // Messages count only from the window that embeds this page, and data may be null. The pose
    // itself is checked in setPose.
    if (source === parent && data?.type === "folivant:companion-preview")
      setPose(data.pose, data.replay === true)
  })
}

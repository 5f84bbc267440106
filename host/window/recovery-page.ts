/*
 * Builds the page shown in place of a failed one and reads the user's choice back from the link
 * that was followed. The two functions share no state, only the form of the address: an action's
 * name after the folivant-recovery scheme. A change to that form has to be made in both.
 */
import type {Language} from "../../shell"
import {texts} from "./texts"

type RecoveryAction = "reload" | "safe-workspace" | "close"

/** The document that takes a dead or hung page's place; its links name what the user wants. */
export function recoveryPageHtml(reason: string, language: Language) {
  const text = texts[language]
  const address = (action: RecoveryAction) => `folivant-recovery://${action}`
  // The reason stands between tags, so escaping "&" and "<" is enough: "<" becomes "&#60;". Inside
  // an attribute, quotes would need it too.
  return `<!doctype html>
<html lang="${language}">
<meta charset="utf-8">
<title>${text.recoveryTitle}</title>
<style>
  body { margin: 0; min-height: 100vh; display: grid; place-content: center; justify-items: center; gap: 12px;
    background: #f6f8fa; color: #1f2328; font: 15px/1.6 system-ui, sans-serif; text-align: center; }
  h1 { margin: 0; font-size: 22px; font-weight: 600 }
  p { margin: 0; max-width: 460px; color: #59636e }
  code { font: 12px ui-monospace, monospace; color: #59636e }
  nav { display: grid; gap: 8px; margin-top: 12px; width: 400px }
  a { padding: 8px 16px; border: 1px solid #d1d9e0; border-radius: 6px; background: #fff; color: inherit;
    text-decoration: none }
  a:hover, a:focus-visible { border-color: #0969da }
  a:first-child { background: #0969da; border-color: #0969da; color: #fff }
</style>
<h1>${text.recoveryTitle}</h1>
<p>${text.recoveryExplanation}</p>
<code>${reason.replace(/[&<]/g, character => `&#${character.charCodeAt(0)};`)}</code>
<nav>
  <a href="${address("reload")}">${text.reload}</a>
  <a href="${address("safe-workspace")}">${text.safeWorkspace}</a>
  <a href="${address("close")}">${text.close}</a>
</nav>
</html>`
}

/** The action that a link names, if it is one of the recovery page's. */
export function recoveryAction(url: string): RecoveryAction | undefined {
  const action = /^folivant-recovery:\/\/([a-z-]+)\/?$/.exec(url)?.[1]
  return action === "reload" || action === "safe-workspace" || action === "close" ? action : undefined
}

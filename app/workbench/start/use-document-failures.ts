/*
 * Keeps a queue of failed document operations and turns the user's answer into the result of the
 * waiting calls. promptDocumentFailure adds a prompt or joins an equal one and returns a promise;
 * resolveDocumentFailure answers the prompt at the head and settles its waiters together. Only
 * "discard" does work here; the callers carry out the other answers.
 */
import {reactive, toRef} from "vue"
import {failureText, t} from "../../i18n"
import {documentsApi} from "../../services"
import {DocumentError, discardDirtyDocuments} from "../../views"

type FailureAnswer = "retry" | "discard" | "cancel"

/** Tells what failed: loading a document, saving it, or something else. */
export const failureTitle = (error: unknown) => {
  if (!(error instanceof DocumentError)) return t("screens.document.operation_failed")
  return error.operation === "load" ? t("ui.document_failure_title") : t("screens.document.save_failed")
}

interface FailurePrompt {
  title: string
  detail: string
  path: string | undefined
  paths: string[]
  retryable: boolean
  discardable: boolean
  busy: boolean
  actionError: string
  waiters: ((answer: FailureAnswer) => void)[]
}

/**
 * The order of the paths counts. Title and flags don't, so a joining call gets those of the first
 * one.
 */
const keyOf = ({detail, paths}: Pick<FailurePrompt, "detail" | "paths">) => [detail, ...paths].join("\0")

/** One failure of a document operation is shown at a time; equal ones share their answer, others wait. */
export function useDocumentFailures() {
  const state = reactive({queue: [] as FailurePrompt[]})

  function promptDocumentFailure(
    error: unknown,
    retryable: boolean,
    paths: string[] = [],
    discardable = true,
  ) {
    const detail = failureText(error)
    let prompt = state.queue.find(waiting => keyOf(waiting) === keyOf({detail, paths}))
    if (!prompt) {
      const fresh = {
        title: failureTitle(error),
        detail,
        path: paths[0],
        paths,
        retryable,
        discardable,
        busy: false,
        actionError: "",
        waiters: [],
      }
      state.queue.push(fresh)
      // Read back through the reactive queue, because changes to the plain object would not update
      // the view.
      prompt = state.queue.at(-1)!
    }
    const {waiters} = prompt
    return new Promise<FailureAnswer>(resolve => waiters.push(resolve))
  }

  async function resolveDocumentFailure(answer: FailureAnswer) {
    const prompt = state.queue[0]
    if (!prompt || prompt.busy) return
    if (answer === "discard") {
      prompt.busy = true
      prompt.actionError = ""
      try {
        await discardDirtyDocuments(documentsApi, prompt.paths.length ? prompt.paths : undefined)
      } catch (error) {
        // The prompt stays at the head with its waiters unanswered, so the user can choose again;
        // finally still clears busy.
        prompt.actionError = failureText(error)
        return
      } finally {
        prompt.busy = false
      }
    }
    state.queue.shift()
    for (const resolve of prompt.waiters) resolve(answer)
  }

  return {failures: toRef(state, "queue"), promptDocumentFailure, resolveDocumentFailure}
}

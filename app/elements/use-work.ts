import {ref} from "vue"
import {failureText} from "../i18n"

/** What the user waits for: whether it still runs, and why it failed. */
export function useWork() {
  const isBusy = ref(false)
  const error = ref("")

  /** Answers whether the work went well. What is asked for meanwhile isn't done. */
  async function run(work: () => unknown): Promise<boolean> {
    if (isBusy.value) return false
    isBusy.value = true
    error.value = ""
    try {
      await work()
      return true
    } catch (failure) {
      error.value = failureText(failure)
      return false
    } finally {
      isBusy.value = false
    }
  }

  return {isBusy, error, run}
}

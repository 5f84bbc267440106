import {createDiscreteApi} from "naive-ui"
import {useControlKit} from "./control-kit"

type Feedback = ReturnType<typeof createDiscreteApi<"message" | "notification">>

let kit: Feedback | undefined
const feedback = () =>
  (kit ??= createDiscreteApi(["message", "notification"], {
    configProviderProps: useControlKit(),
    // Below the tabs; the latest ones are enough.
    messageProviderProps: {containerStyle: {top: "48px"}, max: 2},
    // Above the status bar.
    notificationProviderProps: {placement: "bottom-right", max: 4, containerStyle: {bottom: "32px"}},
  }))

type Kind = "success" | "info" | "warning" | "error"

/** A passing line of text, for the outcome of something that the user just did. */
export const showMessage = (kind: Kind, text: string) => feedback().message[kind](text)

export interface Notice {
  title: string
  content?: string
  /** Milliseconds; the notice stays longer while the pointer is over it. */
  duration: number
}

/** A card in the corner, for what the user must not miss. */
export const showNotice = (kind: Kind, notice: Notice) =>
  feedback().notification[kind]({...notice, keepAliveOnHover: true})

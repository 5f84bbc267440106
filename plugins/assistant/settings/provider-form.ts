/*
 * Turns a provider into text fields for editing, and the edited fields back into the change that
 * the host stores. `formFor` fills in defaults where there is no provider yet; the key and the
 * headers start out empty even when there is one. `changeOf` parses the texts again and throws in
 * the user's language when the headers aren't JSON.
 */
import type {AiProviderChange, AiProviderView} from "../../../packages/core/channels/ai"
import type {Texts} from "../texts"

/** A provider while the user edits it. Numbers and lists are texts until it is saved. */
interface ProviderForm
  extends Omit<AiProviderChange, "customHeaders" | "temperature" | "requestTimeoutSeconds"> {
  modelsText: string
  apiKey: string
  temperature: string
  requestTimeoutSeconds: string
  headersText: string
}

export function formFor(provider?: AiProviderView): ProviderForm {
  return {
    id: provider?.id ?? crypto.randomUUID(),
    name: provider?.name ?? "",
    baseUrl: provider?.baseUrl ?? "https://",
    model: provider?.model ?? "",
    modelsText: provider?.models.join(", ") ?? "",
    systemPrompt: provider?.systemPrompt ?? "You are a helpful writing assistant.",
    temperature: String(provider?.temperature ?? 0.7),
    requestTimeoutSeconds: String(provider?.requestTimeoutSeconds ?? 0),
    proxyMode: provider?.proxyMode ?? "system",
    proxyUrl: provider?.proxyUrl ?? "",
    apiKey: "",
    clearApiKey: false,
    headersText: "",
    clearCustomHeaders: false,
  }
}

function readHeaders(text: string, texts: Texts): Record<string, string> | undefined {
  // Blank text leaves `customHeaders` out of the change altogether, rather than sending an empty
  // set.
  if (!text.trim()) return undefined
  try {
    return JSON.parse(text)
  } catch {
    throw new Error(texts.headersInvalid)
  }
}

/** What the host stores. */
export function changeOf({headersText, ...form}: ProviderForm, texts: Texts): AiProviderChange {
  const customHeaders = readHeaders(headersText, texts)
  // Line breaks and both kinds of comma part the names: "a, b" makes `a` the model, and an empty
  // text makes it "".
  const [first = ""] = form.modelsText.split(/[\n,，]/).map(name => name.trim())
  return {
    ...form,
    model: first,
    temperature: Number(form.temperature),
    requestTimeoutSeconds: Number(form.requestTimeoutSeconds),
    ...(customHeaders && {customHeaders}),
  }
}

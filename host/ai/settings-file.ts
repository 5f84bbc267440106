import {join} from "node:path"
import {createTurns, isMissing, isRecord} from "../../packages/core"
import type {
  AiCredentials,
  AiProviderChange,
  AiProviderView,
  AiSettings,
  AiSettingsChange,
  AiSettingsView,
} from "../../packages/core/channels/ai"
import type {Secrets} from "../../shell"
import {StateFile} from "../state-file"
import {CredentialKeeper, type StoredCredentials} from "./credentials"
import {defaultSettings, normalizeAiSettings, readModelNames} from "./settings-rules"
import {failure} from "./texts"

export interface StoredProvider extends AiSettings, StoredCredentials {
  id: string
  name: string
  models: string[]
}

/** The file: the default provider at its top level, and the named ones since the first of them was saved. */
interface StoredAiSettings extends AiSettings, StoredCredentials {
  providers?: StoredProvider[]
}

const requestId = /^[\w-]{1,100}$/

/** Ids of requests and providers, which the windows choose. */
export const isPlainId = (id: unknown): id is string => typeof id === "string" && requestId.test(id)

/** Before a provider is named, the top level of the file is the only one. */
export function aiProviders({providers, ...settings}: StoredAiSettings): StoredProvider[] {
  if (Array.isArray(providers)) return providers
  const name = settings.baseUrl.includes("siliconflow") ? "SiliconFlow" : "OpenAI"
  return [{...settings, id: "default", name, models: settings.model ? [settings.model] : []}]
}

const viewOf = (stored: AiSettings & StoredCredentials): AiSettingsView => ({
  ...normalizeAiSettings(stored),
  hasApiKey: Boolean(stored.encryptedKey),
  hasCustomHeaders: Boolean(stored.encryptedHeaders),
})

const providerView = (provider: StoredProvider): AiProviderView => ({
  ...viewOf(provider),
  id: provider.id,
  name: provider.name,
  models: provider.models,
})

/** The user's AI providers. Windows see them without keys and headers. */
export class AiSettingsFile {
  readonly credentials: CredentialKeeper
  private readonly file: StateFile
  private readonly inTurn = createTurns()

  constructor(userData: string, secrets: Secrets) {
    this.file = new StateFile(join(userData, "ai-settings.json"), 0o600)
    this.credentials = new CredentialKeeper(secrets)
  }

  async read(): Promise<StoredAiSettings> {
    let stored: unknown
    try {
      stored = await this.file.read()
    } catch (error) {
      if (!isMissing(error)) throw failure("settingsUnreadable")
    }
    return {
      ...defaultSettings,
      encryptedKey: "",
      encryptedHeaders: "",
      ...(isRecord(stored) && stored),
    }
  }

  /** Reads, changes and writes before the next change reads. */
  private change<Result>(work: (stored: StoredAiSettings) => Promise<Result>): Promise<Result> {
    return this.inTurn(async () => work(await this.read()))
  }

  async settings(): Promise<AiSettingsView> {
    return viewOf(await this.read())
  }

  async providers(): Promise<AiProviderView[]> {
    return aiProviders(await this.read()).map(providerView)
  }

  saveSettings(change: AiSettingsChange): Promise<AiSettingsView> {
    return this.change(async stored => {
      const settings = normalizeAiSettings(change)
      const before = {...stored, baseUrl: normalizeAiSettings(stored).baseUrl}
      const credentials = await this.credentials.merge(change, before, settings.baseUrl)
      const next = {...settings, ...credentials}
      await this.file.write({...next, ...(stored.providers && {providers: stored.providers})})
      return viewOf(next)
    })
  }

  saveProvider(change: AiProviderChange): Promise<AiProviderView> {
    return this.change(async stored => {
      const providers = aiProviders(stored)
      const settings = normalizeAiSettings(change)
      const {id} = change
      if (!isPlainId(id)) throw new Error("Invalid provider ID")
      const index = providers.findIndex(known => known.id === id)
      const credentials = await this.credentials.merge(change, providers[index], settings.baseUrl)
      const provider: StoredProvider = {
        ...settings,
        id,
        name: (String(change.name ?? "") || "Custom").slice(0, 80),
        models: readModelNames(change.modelsText ?? change.model),
        ...credentials,
      }
      if (index < 0 && providers.length >= 30) throw failure("tooManyProviders")
      await this.file.write({
        ...stored,
        providers: index < 0 ? [...providers, provider] : providers.with(index, provider),
      })
      return providerView(provider)
    })
  }

  deleteProvider(id: string): Promise<void> {
    return this.change(async stored => {
      const providers = aiProviders(stored).filter(provider => provider.id !== id)
      await this.file.write({...stored, providers})
    })
  }

  async providerCredentials(id: string): Promise<AiCredentials> {
    const provider = aiProviders(await this.read()).find(known => known.id === id)
    if (!provider) throw failure("unknownProvider")
    return this.credentials.decryptAll(provider)
  }
}

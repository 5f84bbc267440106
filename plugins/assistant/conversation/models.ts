import {computed, ref, shallowRef} from "vue"
import {accountApi, aiApi, askBackend, pluginMarketApi} from "../host"

/** A model that the user can talk with. */
export interface ModelChoice {
  key: string
  label: string
  /** Of a provider that the user has named … */
  provider?: {providerId: string; model: string}
  /** … or of the account, which pays with points. */
  account?: {accountId: string; provider: string; model: string; price: unknown; longest: unknown}
}

/** The account's models, as the service lists them. */
interface AccountModels {
  account_id: string
  models: {
    provider_code: string
    model_code: string
    name: string
    max_output_tokens: number
    price_revision: unknown
  }[]
}

export const models = shallowRef<ModelChoice[]>([])
/** False until the providers have been read once. */
export const isRead = ref(false)
/** The user is signed in, but what the account offers can't be read at the moment. */
export const isAccountAway = ref(false)
const chosen = ref(localStorage.getItem("assistant.model") ?? "")

export const model = computed<ModelChoice | undefined>(
  () => models.value.find(({key}) => key === chosen.value) ?? models.value[0],
)

export function chooseModel(key: string) {
  chosen.value = key
  localStorage.setItem("assistant.model", key)
}

async function accountModels(): Promise<ModelChoice[]> {
  if ((await pluginMarketApi.getSource()) !== "china") return []
  const {account_id, models: list} = await askBackend<AccountModels>("accountModels")
  return list.map(entry => ({
    key: `account/${entry.provider_code}/${entry.model_code}`,
    label: entry.name,
    account: {
      accountId: account_id,
      provider: entry.provider_code,
      model: entry.model_code,
      price: entry.price_revision,
      longest: entry.max_output_tokens,
    },
  }))
}

const isSignedIn = () =>
  accountApi.status({includeWallet: false}).then(
    ({signedIn}) => signedIn,
    () => true,
  )

let readings = 0

/** Reads which models there are now. */
export async function refreshModels() {
  const reading = ++readings
  const [providers, account] = await Promise.all([
    aiApi.providers().catch(() => []),
    accountModels().catch(async () => ((await isSignedIn()) ? undefined : [])),
  ])
  // What comes late may tell of an account that has been signed out since.
  if (reading !== readings) return
  const usable = providers.filter(({models: names}) => names.length)
  const own = usable.flatMap(({id, name, models: names}) =>
    names.map(modelName => ({
      key: `${id}/${modelName}`,
      label: usable.length > 1 ? `${modelName} · ${name}` : modelName,
      provider: {providerId: id, model: modelName},
    })),
  )
  // While the service can't be reached, its models stay: a question mustn't go to another one unasked.
  models.value = [...own, ...(account ?? models.value.filter(choice => choice.account))]
  isAccountAway.value = account === undefined
  isRead.value = true
}

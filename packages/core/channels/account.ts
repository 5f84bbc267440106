/** The user's account with the maker's services. */
import {event, request} from "../channel"

/** Points as decimal texts, shown as they come. */
export interface AccountWallet {
  balancePoints: string
  reservedPoints: string
  availablePoints: string
}

export interface AccountStatus {
  /** False where the current region offers no account. */
  supported: boolean
  signedIn: boolean
  /** A sign-in in the browser waits for its end. */
  pending: boolean
  subject?: {id: string; name: string; email: string}
  wallet?: AccountWallet
  balanceError?: string
  /** Why the account is not signed in. */
  error?: string
}

/** Asks for the wallet too unless `includeWallet` is false. */
export const status = request<[options?: {includeWallet?: boolean}], AccountStatus>("account/status")
/** Answers once the browser was opened. */
export const login = request<[], void>("account/login")
export const logout = request<[], void>("account/logout")
/** Ends a sign-in that waits. */
export const cancel = request<[], void>("account/cancel")
export const changed = event<[]>("account/changed")

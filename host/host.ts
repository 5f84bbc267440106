import type {Shell} from "../shell"
import type {DocumentProtocol, DocumentService, WriteCoordinator} from "./documents"
import type {Ipc} from "./ipc"
import type {PrivacyConsent} from "./privacy"
import type {RegionStore} from "./region"
import type {ApplicationWindows} from "./window"

/** What start-up hands to the host's services. Each takes the members that it needs. */
export interface Host {
  readonly shell: Shell
  readonly ipc: Ipc
  readonly windows: ApplicationWindows
  readonly documentService: DocumentService
  readonly writeCoordinator: WriteCoordinator
  /** Preparing, closing and quitting without losing text. */
  readonly protocol: DocumentProtocol
  readonly consent: PrivacyConsent
  /** Requests to the maker's servers run inside it. */
  readonly networkRegion: RegionStore
}

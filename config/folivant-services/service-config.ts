/** Addresses of the maker's online services. Every value is a setting of the deployment at hand. */
export interface ServiceConfig {
  /** Website, ending in "/". */
  websiteBase: string
  /** Service interface of each region, ending in "/". */
  serviceBases: {global: string; china: string}
  /** Asked for updates in place of the region's service interface, if there is one. */
  updateUrl: string
  /** Plugin market files and installers of each region, ending in "/". */
  resourceBases: {global: string; china: string}
  /** Download mirror of the China region, without a trailing "/". */
  chinaMirrorOrigin: string
  /** Former service host: still accepted in installer addresses and by the usage statistics. */
  legacyBackendOrigin: string
  /** Website of the code-hosting service, without a trailing "/". */
  githubOrigin: string
  githubRawOrigin: string
  /** Owner and name, such as "folivant/folivant". */
  releaseRepository: string
  formerReleaseRepository: string
  pluginRepository: string
  /** Where users tell of bugs and ideas: the address of a repository, an e-mail address, the number of a chat group. */
  feedback: {repository: string; email: string; chatGroup: string}
}

/**
 * The addresses in use. There are no such services yet, so all are empty, and whatever needs one fails with
 * `NO_ONLINE_SERVICES`.
 */
export const serviceConfig: ServiceConfig = {
  websiteBase: "",
  serviceBases: {global: "", china: ""},
  updateUrl: "",
  resourceBases: {global: "", china: ""},
  chinaMirrorOrigin: "",
  legacyBackendOrigin: "",
  githubOrigin: "",
  githubRawOrigin: "",
  releaseRepository: "",
  formerReleaseRepository: "",
  pluginRepository: "",
  feedback: {repository: "", email: "", chatGroup: ""},
}

export const NO_ONLINE_SERVICES = "This copy of Folivant is not connected to any online service"

/** Puts other addresses in place, for development and tests, before the first request. */
export function replaceServiceConfig(changes: Partial<ServiceConfig>) {
  Object.assign(serviceConfig, changes)
}

/** Whether this copy is connected to the maker's services. */
export const hasOnlineServices = () => Object.values(serviceConfig.serviceBases).some(Boolean)

/** Whether somebody answers questions for new versions. */
export const hasUpdates = () => hasOnlineServices() || Boolean(serviceConfig.updateUrl)

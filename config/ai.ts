/** Where a provider is looked for until the user names one. */
export const DEFAULT_MODEL_ADDRESS = "https://api.openai.com/v1"

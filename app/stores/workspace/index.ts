export * from "./extensionTabs"
export * from "./layout"
export * from "./workspaceStore"

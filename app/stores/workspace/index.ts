export * from "./asset-folder"
export * from "./extension-tabs"
export * from "./layout"
export * from "./workspace-store"

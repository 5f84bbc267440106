export * from "./client"
export * from "./globs"
export * from "./host-tools"
export {registerSearchPreparation} from "./preparation"

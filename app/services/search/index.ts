export * from "./client"
export * from "./globs"
export * from "./hostTools"
export {registerSearchPreparation} from "./preparation"

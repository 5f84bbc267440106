export * from "./pageBridge"
export * from "./pageSlot"
export * from "./sharedEvents"

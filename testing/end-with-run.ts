/** A worker of the test run ends with it: alone it would go on starting applications. */
process.once("disconnect", () => process.exit())

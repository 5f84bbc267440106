// Starts the host. How many threads wait for drives counts only when it is said before the first one begins, which
// loading a module takes: a drive that hangs keeps some of them, and work on the others needs the rest.
process.env.UV_THREADPOOL_SIZE ??= "32"
import("./main.js")

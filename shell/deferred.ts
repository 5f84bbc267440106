/** A promise that its owner settles. */
export interface Deferred<Value> {
  promise: Promise<Value>
  resolve(value: Value): void
  reject(error: Error): void
}

export function defer<Value>(): Deferred<Value> {
  let resolve!: Deferred<Value>["resolve"]
  let reject!: Deferred<Value>["reject"]
  const promise = new Promise<Value>((onValue, onError) => {
    resolve = onValue
    reject = onError
  })
  promise.catch(() => {}) // whoever awaits it hears of the failure; nobody has to
  return {promise, resolve, reject}
}

/** An answer that comes when the test says so. */
export function later<Value = void>(): { promise: Promise<Value>; resolve: (value: Value) => void } {
  let resolve!: (value: Value) => void
  const promise = new Promise<Value>((given) => (resolve = given))
  return { promise, resolve }
}

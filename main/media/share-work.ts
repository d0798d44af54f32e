/** Begins the work, unless the same is running under this key already: then its outcome is the answer. */
export function shareWork<T>(running: Map<string, Promise<T>>, key: string, work: () => Promise<T>): Promise<T> {
  const outcome = running.get(key) ?? work().finally(() => running.delete(key))
  running.set(key, outcome)
  return outcome
}

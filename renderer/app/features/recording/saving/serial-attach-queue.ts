export type SerialAttachQueue = ReturnType<typeof createSerialAttachQueue>

/** Runs saves one at a time, in the order in which they were asked for, whatever became of the one before. */
export function createSerialAttachQueue() {
  let tail: Promise<unknown> = Promise.resolve()
  let waiting = 0
  return {
    /** How many tasks wait or run. */
    depth: () => waiting,

    runExclusively<Result>(task: () => Promise<Result>): Promise<Result> {
      waiting++
      const result = tail.then(task).finally(() => waiting--)
      tail = result.catch(() => undefined)
      return result
    }
  }
}

/** It keeps the plain name of an error: error reports leave out what is named as a passing failure of the network. */
export class TimeoutError extends Error {}

/** The operation's result if it comes within the limit, else a failure. The operation itself goes on. */
export function withTimeout<Result>(operation: Promise<Result>, limitMs: number): Promise<Result> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new TimeoutError(`Operation timed out after ${limitMs}ms`)), limitMs)
    void operation.then(resolve, reject).finally(() => clearTimeout(timer))
  })
}

/** The main process, as a script of `forkUtilityProcess` sees it. A script that loads this file ends when the main process is gone. */
export const parentPort = {
  postMessage(message: NonNullable<unknown>): void {
    process.send?.(message, undefined, undefined, () => undefined)
  },
  onMessage(listener: (message: unknown) => void): void {
    process.on('message', listener)
  },
  /** The script's last chance to tidy up when the main process is gone. It can't wait for anything. */
  onDisconnect(listener: () => void): void {
    process.prependOnceListener('disconnect', listener)
  }
}

process.once('disconnect', () => process.exit(0))
// The main process can be gone before this line is reached.
if (process.connected === false) process.exit(0)

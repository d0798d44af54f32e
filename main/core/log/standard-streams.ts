/**
 * Lets the app outlive the terminal it was started from: once that is closed, every write to it fails, and an unheard
 * failure would end the process in the middle of a recording.
 */
export function ignoreStandardStreamErrors(): void {
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {})
}

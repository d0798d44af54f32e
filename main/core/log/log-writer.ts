/** Takes finished lines, each ending in a line feed. */
export interface LogWriter {
  write(line: string): void
  close(): void
}

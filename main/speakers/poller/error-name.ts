/** All that is logged of an error: its message may quote what a meeting's window shows. */
export function errorName(error: unknown): string {
  return error instanceof Error ? error.name : 'unknown'
}

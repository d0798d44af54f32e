/** All that is logged of an error where its message may quote something private. */
export function errorName(error: unknown): string {
  return error instanceof Error ? error.name : 'unknown'
}

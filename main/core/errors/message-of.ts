/** What a thrown value says, or the fallback when it is no error. */
export function messageOf(error: unknown, fallback: string): string {
  return error instanceof Error ? error.message : fallback
}

/** What an error says, or the fallback when it says nothing or is no error. */
export function failureText(error: unknown, fallback: string): string {
  return (error instanceof Error && error.message) || fallback
}

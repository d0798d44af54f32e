/** The message of an error, or the text itself. */
export function failureText(failure: unknown): string {
  if (failure instanceof Error) return failure.message
  return typeof failure === 'string' ? failure : ''
}

/** What the main process said, without what its channel has put around it. */
export function unwrapBridgeErrorMessage(failure: unknown): string {
  return failureText(failure)
    .replace(/^Error invoking remote method '[^']*':\s*/i, '')
    .replace(/^Error:\s*/i, '')
    .trim()
}

/** What the main process said, without what its channel has put around it. Of anything else, its text. */
export function unwrapBridgeErrorMessage(failure: unknown): string {
  const text = failure instanceof Error ? failure.message : typeof failure === 'string' ? failure : ''
  return text
    .replace(/^Error invoking remote method '[^']*':\s*/i, '')
    .replace(/^Error:\s*/i, '')
    .trim()
}

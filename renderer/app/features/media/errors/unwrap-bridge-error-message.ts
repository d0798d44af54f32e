/** A failure's text, without what the channel puts around the words of the main process. */
export function unwrapBridgeErrorMessage(failure: unknown): string {
  const text = failure instanceof Error ? failure.message : typeof failure === 'string' ? failure : ''
  return text
    .replace(/^Error invoking remote method '[^']*':\s*/i, '')
    .replace(/^Error:\s*/i, '')
    .trim()
}

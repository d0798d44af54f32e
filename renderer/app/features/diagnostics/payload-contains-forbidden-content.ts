/** Whether one of the phrases stands anywhere in the payload, letter for letter. */
export function payloadContainsForbiddenContent(payload: unknown, phrases: readonly string[]): boolean {
  const text = serializeForScan(payload)
  return phrases.some((phrase) => phrase !== '' && text.includes(phrase))
}

function serializeForScan(payload: unknown): string {
  if (typeof payload === 'string') return payload
  try {
    return JSON.stringify(payload) ?? String(payload)
  } catch {
    return String(payload)
  }
}

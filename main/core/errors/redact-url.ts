/** The form of a URL that may leave the machine: without ids in its path, values in its query, or fragment. */
export function redactUrl(url: string): string {
  if (!URL.canParse(url)) return redactCredentials(url)
  const { origin, pathname, searchParams } = new URL(url)
  const path = pathname
    .split('/')
    .map((segment) => (isRedactableSegment(segment) ? '<redacted>' : segment))
    .join('/')
  const names = new URLSearchParams([...searchParams.keys()].map((name): [string, string] => [name, '']))
  return origin + path + (names.size > 0 ? `?${names.toString()}` : '')
}

/** A text without the user names and passwords of its addresses, even those that break an address, as a "/" in them does. */
export function redactCredentials(text: string): string {
  return text.replace(/:\/\/\S{1,512}@/g, '://<redacted>@')
}

/** Whether a path segment looks like an id rather than a name. */
function isRedactableSegment(segment: string): boolean {
  return /^[\da-f-]{20,}$/i.test(segment) || /^\d+$/.test(segment) || looksLikeIdentifier(segment)
}

function looksLikeIdentifier(segment: string): boolean {
  return /^[\w-]{16,}$/.test(segment) && /[\dA-Z]/.test(segment)
}

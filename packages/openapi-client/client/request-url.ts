/** Where a request goes: the operation's path with its parameters filled in, and the query. */
export function requestUrl(baseUrl: string, path: string, values: Record<string, string> = {}, query: Record<string, string> = {}): string {
  const filled = path.replace(/\{(\w+)\}/g, (_, name: string) => toSegment(name, values[name]))
  const search = new URLSearchParams(query).toString()
  return baseUrl + filled + (search && `?${search}`)
}

/**
 * A value is one segment of the path, whatever it holds. Encoding leaves dots alone, and a segment of dots or an empty one
 * would lead to another operation; ids also come from links that others have written.
 */
function toSegment(name: string, value: string | undefined): string {
  if (!value || value === '.' || value === '..') throw new Error(`${JSON.stringify(value)} is no ${name}`)
  return encodeURIComponent(value)
}

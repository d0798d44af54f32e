/** A time as the backend writes it, in milliseconds since the epoch; undefined when it is missing or can't be read. */
export function parseTime(text: string | null | undefined): number | undefined {
  const time = Date.parse(text ?? '')
  return Number.isNaN(time) ? undefined : time
}

import { toRedactedJson } from './redact-log-line.ts'

/** Fills the placeholders %s, %d, %f and %o of a log message with its arguments and appends those left over. */
export function formatMessage(message: string, args: readonly unknown[]): string {
  let taken = 0
  const filled = toPlainText(message).replace(/%[sdfo%]/g, (placeholder) => {
    if (placeholder === '%%') return '%'
    return taken < args.length ? toPlainText(args[taken++]) : placeholder
  })
  return [filled, ...args.slice(taken).map(formatArgument)].join(' ')
}

function formatArgument(value: unknown): string {
  if (typeof value === 'string') return value
  if (value instanceof Error) return value.stack || toPlainText(value)
  return toRedactedJson(value) ?? toPlainText(value)
}

/** A value may have no text of its own, such as an object without a prototype. */
function toPlainText(value: unknown): string {
  try {
    return String(value)
  } catch {
    return Object.prototype.toString.call(value)
  }
}

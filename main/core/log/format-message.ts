import { toRedactedJson } from './redact-log-line.ts'

/** Fills the placeholders %s, %d, %f and %o of a log message with its arguments and appends those left over. */
export function formatMessage(message: string, args: readonly unknown[]): string {
  const { filled, rest } = sprintfLite(toPlainText(message), args)
  return [filled, ...formatArgs(rest)].join(' ')
}

function sprintfLite(template: string, args: readonly unknown[]): { filled: string; rest: unknown[] } {
  let taken = 0
  const filled = template.replace(/%[sdfo%]/g, (placeholder) => {
    if (placeholder === '%%') return '%'
    return taken < args.length ? toPlainText(args[taken++]) : placeholder
  })
  return { filled, rest: args.slice(taken) }
}

function formatArgs(args: readonly unknown[]): string[] {
  return args.map((value) => {
    if (typeof value === 'string') return value
    if (value instanceof Error) return value.stack || toPlainText(value)
    return toRedactedJson(value) ?? toPlainText(value)
  })
}

/** A value may have no text of its own, such as an object without a prototype. */
function toPlainText(value: unknown): string {
  try {
    return String(value)
  } catch {
    return Object.prototype.toString.call(value)
  }
}

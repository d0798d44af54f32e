import type { LogFields, LogLevel } from './log-line.ts'
import { redactLogLine, toRedactedJson } from './redact-log-line.ts'

/** One line of the log file: time, level, service, message and the remaining fields as JSON. */
export function formatLogFileLine(time: Date, level: LogLevel, message: string, { service, ...extra }: LogFields): string {
  const prefix = typeof service === 'string' ? `[${service}] ` : ''
  const json = Object.keys(extra).length > 0 ? toRedactedJson(extra) : undefined
  const body = redactLogLine(prefix + message + (json ? ` ${json}` : ''))
  return `${time.toISOString()} ${level.toUpperCase().padEnd(5)} ${body.replace(/\r?\n/g, '\\n')}\n`
}

import type { LogFields, LogLevel } from './log-line.ts'
import { redactLogLine, toRedactedJson } from './redact-log-line.ts'

/** What a terminal takes for commands. The line is shown there, too, and holds words from outside. */
const CONTROL_CHARACTERS = /(?!\t)\p{Cc}/gu

/** One line of the log file: time, level, service, message and the remaining fields as JSON. */
export function formatLogFileLine(time: Date, level: LogLevel, message: string, { service, ...extra }: LogFields): string {
  const prefix = typeof service === 'string' ? `[${service}] ` : ''
  const json = Object.keys(extra).length > 0 ? toRedactedJson(extra) : undefined
  const body = redactLogLine(prefix + message + (json ? ` ${json}` : ''))
  const line = body.replace(/\r?\n/g, '\\n').replace(CONTROL_CHARACTERS, (sign) => `\\x${sign.charCodeAt(0).toString(16).padStart(2, '0')}`)
  return `${time.toISOString()} ${level.toUpperCase().padEnd(5)} ${line}\n`
}

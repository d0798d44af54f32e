import { join } from 'node:path'
import { app } from '#native/shell/app.ts'
import { buildSettings } from '../build-settings.ts'
import { createDeferredMainLogFile } from './deferred-log-file.ts'
import { formatLogFileLine } from './format-log-file-line.ts'
import { formatMessage } from './format-message.ts'
import { buildIntakeUrl, LogIntake } from './log-intake.ts'
import type { LogFields, LogLevel } from './log-line.ts'
import type { LogWriter } from './log-writer.ts'
import { openMainLogFile } from './rotating-log-file.ts'

const INTAKE_ENV = 'production'
const { logIntakeToken: INTAKE_CLIENT_TOKEN, logIntakeSite: INTAKE_SITE, logIntakeSource } = buildSettings
const INTAKE_URL = INTAKE_CLIENT_TOKEN && buildIntakeUrl({ site: INTAKE_SITE, token: INTAKE_CLIENT_TOKEN, source: logIntakeSource })

/** The road of every log line: to the log file, once it is open, and to the outside intake, if the build has one. */
export const mainLogFile = createDeferredMainLogFile()
const intake = INTAKE_URL ? new LogIntake(INTAKE_URL) : undefined
let resolveLogContext: () => LogFields = () => ({})

export function queueLog(level: LogLevel, message: string, args: readonly unknown[], fields: LogFields): void {
  if (level === 'debug') return
  const text = formatMessage(message, args)
  const now = new Date()
  mainLogFile.write(formatLogFileLine(now, level, text, fields))
  intake?.add({
    ...currentLogContext(),
    ...fields,
    message: text,
    status: level,
    date: now.getTime(),
    ddtags: `env:${INTAKE_ENV}`
  })
}

/** Installs the function that tells, for each line sent to the intake, who is signed in. */
export function setLogContextProvider(provider: () => LogFields): void {
  resolveLogContext = provider
}

/** Opens the log file. Comes after the app has its identity and is known to be the only instance. */
export function initMainLogFile(): void {
  const folder = process.platform === 'darwin' ? join(app.getPath('home'), 'Library', 'Logs', app.name) : app.getPath('logs')
  const file = openMainLogFile(folder)
  if (file) app.setPath('logs', folder)
  mainLogFile.attach(app.isPackaged ? file : withEcho(file))
}

/** Sends the lines that the intake has not got yet; the last step before the app quits. */
export async function flush(): Promise<void> {
  await intake?.flush()
}

function currentLogContext(): LogFields {
  try {
    return resolveLogContext()
  } catch {
    return {}
  }
}

/** Whoever runs the app from its sources reads along on the terminal. */
function withEcho(file: LogWriter | undefined): LogWriter {
  return {
    write(line) {
      file?.write(line)
      process.stdout.write(line)
    },
    close: () => file?.close()
  }
}

import type { LogFields } from './log-line.ts'
import { queueLog } from './main-log.ts'

export interface Logger {
  /** A logger with these fields laid over its own. */
  child(fields: LogFields): Logger
  /** For reading the code by: debug lines go nowhere. */
  debug(message: string, ...args: unknown[]): void
  info(message: string, ...args: unknown[]): void
  warn(message: string, ...args: unknown[]): void
  error(message: string, ...args: unknown[]): void
}

function createMainLogger(fields: LogFields): Logger {
  return {
    child: (more) => createMainLogger({ ...fields, ...more }),
    debug: (message, ...args) => queueLog('debug', message, args, fields),
    info: (message, ...args) => queueLog('info', message, args, fields),
    warn: (message, ...args) => queueLog('warn', message, args, fields),
    error: (message, ...args) => queueLog('error', message, args, fields)
  }
}

/** The main process's one logger; every module speaks through a child that carries its `service` name. */
export const logger = createMainLogger({})

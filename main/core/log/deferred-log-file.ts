import type { LogWriter } from './log-writer.ts'

const MAX_PENDING_LINES = 200

/** Stands in for the log file until it is known whether and where there is one. */
export interface DeferredLogFile extends LogWriter {
  /** Hands the lines held so far, and all later ones, to a writer; without one they are dropped. */
  attach(writer: LogWriter | undefined): void
}

export function createDeferredMainLogFile(): DeferredLogFile {
  let pending: string[] | undefined = []
  let target: LogWriter | undefined
  return {
    write(line) {
      if (!pending) target?.write(line)
      else if (pending.length < MAX_PENDING_LINES) pending.push(line)
    },
    attach(writer) {
      for (const line of pending ?? []) writer?.write(line)
      pending = undefined
      target = writer
    },
    close() {
      target?.close()
    }
  }
}

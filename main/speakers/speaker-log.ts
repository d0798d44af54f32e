import { logger } from '../core/log/logger.ts'

export const log = logger.child({ service: 'SpeakerIdentification' })

/** Writes an event whose fields can be searched for: they are bound to the line and stand in its text too. */
export function logEvent(entry: { event: string; [field: string]: unknown }, to = log): void {
  to.child(entry).info(`${entry.event} %s`, JSON.stringify(entry))
}

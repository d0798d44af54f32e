import { logger } from '../core/log/logger.ts'

/** Writes an event whose fields can be searched for: they are bound to the line under a key and stand in its text too. */
export function logStructured(service: string, key: string, event: string, fields: object): void {
  logger.child({ service, event, [key]: fields }).info(event, fields)
}

export type LogAttributes = Record<string, unknown>

export type ChatTransportLogger = Record<'debug' | 'info' | 'warn' | 'error', (message: string, attributes?: LogAttributes) => void>

const ignore = () => {}

export const SILENT_LOGGER: ChatTransportLogger = { debug: ignore, info: ignore, warn: ignore, error: ignore }

/** The milliseconds since a time, or null when there is none. */
export function msSince(time: number | null): number | null {
  return time === null ? null : Date.now() - time
}

export type LogLevel = 'debug' | 'info' | 'warn' | 'error'

/** What a logger adds to each of its lines; `service` names the module that speaks. */
export type LogFields = Record<string, unknown>

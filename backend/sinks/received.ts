const KEPT_OF_EACH = 5000

/** What the app sent to the services that only listen, the newest last. */
export class Received {
  readonly events: AnalyticsEvent[] = []
  readonly logs: unknown[] = []
  readonly monitoring: unknown[] = []
  readonly errorReports: unknown[] = []
  /** The paths of its requests to the backend itself. */
  readonly requests: string[] = []

  add<Kind extends Exclude<keyof Received, 'add'>>(kind: Kind, entries: Received[Kind]): void {
    const kept: unknown[] = this[kind]
    kept.push(...entries)
    kept.splice(0, kept.length - KEPT_OF_EACH)
  }
}

export interface AnalyticsEvent {
  event: string
  properties: Record<string, unknown>
}

import { toRedactedJson } from './redact-log-line.ts'

const FLUSH_INTERVAL_MS = 5000
const MAX_BUFFER_SIZE = 100
const SHUTDOWN_FLUSH_LIMIT_MS = 2000
const INTAKE_SERVICE = 'kiroa-desktop'

/** The intake hosts of the service's regions. */
const INTAKE_HOSTS: Record<string, string> = {
  'datadoghq.com': 'browser-intake-datadoghq.com',
  'us3.datadoghq.com': 'browser-intake-us3-datadoghq.com',
  'us5.datadoghq.com': 'browser-intake-us5-datadoghq.com',
  'datadoghq.eu': 'browser-intake-datadoghq.eu',
  'ap1.datadoghq.com': 'browser-intake-ap1-datadoghq.com',
  'ap2.datadoghq.com': 'browser-intake-ap2-datadoghq.com',
  'ddog-gov.com': 'browser-intake-ddog-gov.com'
}

function getIntakeHost(site: string): string {
  return INTAKE_HOSTS[site] ?? `browser-intake-${site}`
}

/** Where log lines are sent. A site given as an origin, such as that of a development backend, is taken as it is. */
export function buildIntakeUrl({ site, token, source }: { site: string; token: string; source: string }): string {
  const origin = site.includes('://') ? site : `https://${getIntakeHost(site)}`
  const query = new URLSearchParams({ 'dd-api-key': token, ddsource: source, service: INTAKE_SERVICE })
  return `${origin}/api/v2/logs?${query.toString()}`
}

/** Sends log entries to the outside intake, redacted and in batches. A batch that fails is lost: logging must never pile up. */
export class LogIntake {
  readonly #url: string
  /** Each entry as finished JSON, so one that has none spoils no batch. */
  #entries: string[] = []
  #timer: NodeJS.Timeout | undefined

  constructor(url: string) {
    this.#url = url
  }

  add(entry: Record<string, unknown>): void {
    const json = toRedactedJson(entry)
    if (json === undefined) return
    this.#entries.push(json)
    if (this.#entries.length >= MAX_BUFFER_SIZE) void this.#sendBatch()
    else this.#scheduleFlush()
  }

  /** Sends what is left before the app quits; a slow intake holds the quit up for two seconds at most. */
  async flush(): Promise<void> {
    let limit: NodeJS.Timeout | undefined
    const timeUp = new Promise<void>((resolve) => (limit = setTimeout(resolve, SHUTDOWN_FLUSH_LIMIT_MS)))
    await Promise.race([this.#sendBatch(), timeUp])
    clearTimeout(limit)
  }

  #scheduleFlush(): void {
    this.#timer ??= setTimeout(() => void this.#sendBatch(), FLUSH_INTERVAL_MS).unref()
  }

  async #sendBatch(): Promise<void> {
    clearTimeout(this.#timer)
    this.#timer = undefined
    if (this.#entries.length === 0) return
    const body = `[${this.#entries.join(',')}]`
    this.#entries = []
    try {
      const reply = await fetch(this.#url, { method: 'POST', headers: { 'Content-Type': 'application/json' }, body })
      await reply.body?.cancel()
    } catch {
      // Without the network there is no intake, and the lines are in the log file.
    }
  }
}

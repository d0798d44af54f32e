import { gunzipSync } from 'node:zlib'
import { Hono, type Context } from 'hono'
import { cors } from 'hono/cors'
import { invalid } from '../http/problem.ts'
import type { BackendParts } from '../backend-parts.ts'
import type { FlagSetting } from './feature-flags.ts'
import type { AnalyticsEvent } from './received.ts'

/** The client captures clicks only once the service has said that the project wants them. */
const ANALYTICS_PROJECT = { hasFeatureFlags: true, supportedCompression: ['gzip-js'], autocapture_opt_out: false }

const MAX_UNPACKED_BYTES = 16 * 1024 * 1024

/** The outside services that the app reports to: analytics with its feature flags, the log intake, monitoring, error reports. */
export function sinkRoutes({ featureFlags, received }: BackendParts): Hono {
  const routes = new Hono()
  // Pages of the app, which come from another origin, send to these themselves.
  for (const path of ['/flags/*', '/array/*', '/e/*', '/i/*', '/api/v2/*', '/api/:project/envelope/*']) routes.use(path, cors())

  return routes
    .post('/flags/', (context) => context.json(featureFlags.toAnswer()))
    .get('/array/:token/config', (context) => context.json(ANALYTICS_PROJECT))
    .on('POST', ['/e/', '/i/v0/e/'], async (context) => {
      received.add('events', parseEvents(await readText(context)))
      return context.json({ status: 'Ok' })
    })
    .post('/api/v2/logs', async (context) => {
      received.add('logs', [JSON.parse(await readText(context)) as unknown].flat())
      return context.json({}, 202)
    })
    .post('/api/v2/rum', async (context) => {
      received.add('monitoring', parseLines(await readText(context)))
      return context.json({}, 202)
    })
    .post('/api/:project/envelope/', async (context) => {
      received.add('errorReports', parseLines(await readText(context)).filter(isErrorReport))
      return context.json({})
    })
    .get('/development/feature-flags', (context) => context.json(featureFlags.settings))
    .patch('/development/feature-flags', async (context) => {
      // Only a request of this type has to ask first, so no foreign web page can change anything here.
      if (context.req.header('content-type') !== 'application/json') throw invalid('Send the flags as application/json.')
      const settings: unknown = await context.req.json()
      if (!isFlagSettings(settings)) throw invalid('Each flag is true, false or {"payload": …}.')
      featureFlags.set(settings)
      return context.json(featureFlags.settings)
    })
}

/** The clients compress what is long, and not all of them say so. */
async function readText(context: Context): Promise<string> {
  const body = Buffer.from(await context.req.arrayBuffer())
  if (body[0] !== 0x1f || body[1] !== 0x8b) return body.toString()
  try {
    return gunzipSync(body, { maxOutputLength: MAX_UNPACKED_BYTES }).toString()
  } catch {
    throw invalid('The body is damaged, or too long when it is unpacked.')
  }
}

/** One event or several, as JSON, or in base64 when the page is being closed. */
function parseEvents(text: string): AnalyticsEvent[] {
  const isJson = text.startsWith('{') || text.startsWith('[')
  const encoded = new URLSearchParams(text).get('data') ?? text
  const sent = JSON.parse(isJson ? text : Buffer.from(encoded, 'base64').toString()) as
    AnalyticsEvent | AnalyticsEvent[] | { batch: AnalyticsEvent[] }
  return 'batch' in sent ? sent.batch : [sent].flat()
}

function parseLines(text: string): unknown[] {
  return text.split('\n').flatMap((line) => {
    try {
      return [JSON.parse(line) as unknown]
    } catch {
      // An attachment, or the end.
      return []
    }
  })
}

/** An envelope holds its header, a header for each item and the items; a report is the one with an id and a level or an exception. */
function isErrorReport(line: unknown): boolean {
  return typeof line === 'object' && line !== null && 'event_id' in line && ('exception' in line || 'message' in line)
}

function isFlagSettings(value: unknown): value is Record<string, FlagSetting> {
  const isSetting = (setting: unknown) =>
    typeof setting === 'boolean' || (typeof setting === 'object' && setting !== null && 'payload' in setting)
  return typeof value === 'object' && value !== null && Object.values(value).every(isSetting)
}

import type { Breadcrumb, SeverityLevel, User } from '@sentry/node'
import { app } from '#native/shell/app.ts'
import { buildSettings } from '../build-settings.ts'
import { detach } from '../detach.ts'
import { filterErrorReport } from './report-filter.ts'

type ReportClient = typeof import('@sentry/node')

/** What a report says beside the error itself. */
export interface ReportContext {
  level?: SeverityLevel
  tags?: Record<string, string>
  contexts?: Record<string, Record<string, unknown>>
  extra?: Record<string, unknown>
  /** Reports with the same fingerprint are shown as one problem. */
  fingerprint?: string[]
}

/** A step that led to an error, sent along with its report. */
export interface ReportBreadcrumb {
  message?: string
  level?: SeverityLevel
  data?: Record<string, unknown>
}

const ENV = 'production'
const MAX_BREADCRUMBS = 100
const MAX_WAITING_REPORTS = 20

/** Where reports go; undefined as long as there are none. */
let address: string | undefined

/**
 * The client takes a fifth of a second to load, so it is loaded for the first report. What it has to know by then, the user,
 * the tags and the latest breadcrumbs, is kept here until it can be handed over.
 */
let client: ReportClient | undefined
let isLoading = false
let user: User | null = null
let tags: Record<string, string | undefined> = { app: 'desktop', process: 'main' }
let breadcrumbs: Breadcrumb[] = []
let waitingReports: ((client: ReportClient) => void)[] = []

/** Switches error reports on if the build says where they go. */
export function initErrorReporting(reportAddress = buildSettings.errorReportingAddress): void {
  address ??= reportAddress
}

export function captureException(error: unknown, context: ReportContext = {}): void {
  report((client) => client.captureException(error, context))
}

export function captureMessage(message: string, context: ReportContext = {}): void {
  report((client) => client.captureMessage(message, context))
}

export function addBreadcrumb(category: string, { level = 'info', ...step }: ReportBreadcrumb): void {
  if (!address) return
  const breadcrumb = { ...step, level, category, timestamp: Date.now() / 1000 }
  if (client) client.addBreadcrumb(breadcrumb)
  else breadcrumbs = [...breadcrumbs, breadcrumb].slice(-MAX_BREADCRUMBS)
}

export function addRecordingBreadcrumb(step: ReportBreadcrumb): void {
  addBreadcrumb('recording', step)
}

export function addAuthBreadcrumb(step: ReportBreadcrumb): void {
  addBreadcrumb('auth', step)
}

/** Names the signed-in user in all later reports. */
export function setErrorReportUser(session: { userId: string; userEmail: string; orgId: string }): void {
  setUser({ id: session.userId, email: session.userEmail })
  setTags({ org_id: session.orgId })
}

export function clearErrorReportUser(): void {
  setUser(null)
  setTags({ org_id: undefined })
}

/** Tells in all later reports how the recording under way is made; what is not given stays as it was. */
export function setRecordingTags(recording: { recordingMode?: string; audioMode?: string; headphonesConnected?: boolean }): void {
  const { recordingMode, audioMode, headphonesConnected } = recording
  if (recordingMode) setTags({ recording_mode: recordingMode })
  if (audioMode) setTags({ audio_mode: audioMode })
  if (headphonesConnected !== undefined) setTags({ headphones_connected: String(headphonesConnected) })
}

export function clearRecordingTags(): void {
  setTags({ recording_mode: undefined, audio_mode: undefined, headphones_connected: undefined })
}

function setUser(next: User | null): void {
  user = next
  client?.setUser(next)
}

function setTags(changed: Record<string, string | undefined>): void {
  tags = { ...tags, ...changed }
  client?.setTags(changed)
}

function report(send: (client: ReportClient) => void): void {
  if (!address) return
  if (client) return send(client)
  if (waitingReports.length < MAX_WAITING_REPORTS) waitingReports.push(send)
  if (!isLoading) detach(loadClient(address), 'load the error-reporting client')
}

async function loadClient(dsn: string): Promise<void> {
  isLoading = true
  const loaded = await import('@sentry/node')
  startClient(loaded, dsn)
  loaded.setUser(user)
  loaded.setTags(tags)
  for (const breadcrumb of breadcrumbs) loaded.addBreadcrumb(breadcrumb)
  client = loaded
  for (const send of waitingReports) send(loaded)
  breadcrumbs = []
  waitingReports = []
}

/** The client's own integrations stay out: they would note every request with its full address, and take over failures that end the process. */
function startClient(
  { initWithoutDefaultIntegrations, linkedErrorsIntegration, dedupeIntegration, nodeContextIntegration }: ReportClient,
  dsn: string
): void {
  initWithoutDefaultIntegrations({
    dsn,
    environment: ENV,
    release: `kiroa-desktop@${app.version}`,
    sampleRate: 1,
    maxBreadcrumbs: MAX_BREADCRUMBS,
    beforeSend: filterErrorReport,
    integrations: [linkedErrorsIntegration(), dedupeIntegration(), nodeContextIntegration()],
    enableRuntimeChannelInjection: false,
    includeServerName: false
  })
}

/*
 * Connects one recording's telemetry to the page's own reporting. Starting a capture builds a
 * telemetry object around the page's clock, hash and report functions, sends the start report and
 * hands the object back. The caller keeps it and passes it to the later calls, which do nothing
 * when it is null. Their promises go through one helper that detaches them, so callers get no
 * result to wait for.
 */
import { reportEvent } from '#packages/openapi-client/index.ts'
import { PROTOCOL_VERSION } from '#packages/transcription-protocol/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { reportError, reportWarning } from '../../../base/error-reporting/error-reporting.ts'
import { addMonitoringAction } from '../../../base/monitoring/monitoring.ts'
import { pageSettings } from '../../../base/page-settings.ts'
import type { CaptureProgressUpdate } from './capture-counters.ts'
import type { Tags } from './capture-metrics.ts'
import {
  DESKTOP_MEETING_GATEWAY_FLAG,
  type CaptureFailure,
  type CaptureIdentitySnapshot,
  type CompletionReason
} from './capture-vocabulary.ts'
import {
  CAPTURE_EVENT_OBJECT,
  createClientCaptureTelemetry,
  type CaptureReadySnapshot,
  type ClientCaptureTelemetry
} from './client-capture-telemetry.ts'
import { clientSelectionProvenance, type TransportDecision } from './transport-decision.ts'

type Capture = ClientCaptureTelemetry | null

/** The gateway is the only way on the desktop, so the flag is not read, only reported. */
export function startDesktopClientCapture(decision: TransportDecision): ClientCaptureTelemetry {
  // A fresh object for each capture, as the module itself keeps no state between calls.
  const capture = createCapture()
  const { appVersion, buildSha } = pageSettings
  send(
    capture.start({
      path: 'desktop_meeting',
      platform: 'desktop',
      clientVersion: appVersion,
      releaseChannel: releaseChannel(appVersion),
      buildSha,
      transport: decision.transport,
      flagKey: DESKTOP_MEETING_GATEWAY_FLAG,
      flagValue: true,
      decision: 'selected',
      protocolVersion: PROTOCOL_VERSION,
      env: 'production',
      gatewayKind: 'realtime',
      provenance: clientSelectionProvenance(decision)
    })
  )
  // Returned without waiting for the start report to settle, so later calls may come while that
  // one is still pending.
  return capture
}

/**
 * With a null capture the optional call yields undefined, which send ignores. The wrappers below
 * rely on the same rule.
 */
export const readyDesktopClientCapture = (capture: Capture, snapshot: CaptureReadySnapshot) => send(capture?.ready(snapshot))
export const updateDesktopClientCaptureIdentity = (capture: Capture, identity: CaptureIdentitySnapshot) =>
  send(capture?.updateIdentity(identity))
export const recordDesktopClientCaptureProgress = (capture: Capture, update: CaptureProgressUpdate) => send(capture?.recordProgress(update))
export const recordDesktopClientInterimPresented = (capture: Capture) => send(capture?.interimPresented())
export const completeDesktopClientCapture = (capture: Capture, completionReason: CompletionReason) =>
  send(capture?.complete({ completionReason }))
export const failDesktopClientCapture = (capture: Capture, failure: CaptureFailure) => send(capture?.fail(failure))
export const captureDesktopClientTelemetryException = (capture: Capture, error: unknown, failure: CaptureFailure) =>
  send(capture?.captureException(error, failure))

/** A recording never waits for its reports, and never fails with them. */
function send(operation: Promise<void> | undefined): void {
  // The operation has already begun when it gets here. Detaching takes charge of its outcome, and
  // the text names the work concerned.
  if (operation) detach(operation, 'report on the capture')
}

function createCapture(): ClientCaptureTelemetry {
  return createClientCaptureTelemetry({
    clock: () => Date.now(),
    refHasher: hashRef,
    posthog: { capture: (event, properties) => reportEvent(CAPTURE_EVENT_OBJECT, actionOf(event), properties) },
    datadog: {
      // The kind travels inside the context because counts and distributions share the same
      // monitoring call.
      count: (metric, value, tags) => addMonitoringAction(metric, datadogContext('count', value, tags)),
      distribution: (metric, value, tags) => addMonitoringAction(metric, datadogContext('distribution', value, tags))
    },
    sentry: {
      captureException: (error, tags) => reportError(error, { tags }),
      captureInvariant: (code, tags) => reportWarning(code, { tags })
    }
  })
}

/**
 * Strips the object's name, since reportEvent takes object and action apart: the object followed
 * by "_started" gives "started". An event without that prefix becomes "invalid".
 */
function actionOf(event: string): string {
  const prefix = `${CAPTURE_EVENT_OBJECT}_`
  return event.startsWith(prefix) ? event.slice(prefix.length) : 'invalid'
}

/**
 * The tags are spread last, so a tag must not be called metric_kind or value, or it would replace
 * the figure.
 */
function datadogContext(kind: 'count' | 'distribution', value: number, tags: Tags): object {
  return { metric_kind: kind, value, ...tags }
}

/**
 * "1.4.0-canary.3" gives canary. Other versions, "1.4.0-beta.1" among them, count as stable.
 */
function releaseChannel(version: string): string {
  return version.includes('-canary.') ? 'canary' : 'stable'
}

/** Lets the gateway's reports of the same stream be found, without giving its id away. */
async function hashRef(raw: string): Promise<string> {
  // The prefix is part of what is hashed, so changing it changes the reference for the same id and
  // breaks matching with earlier ones.
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(`transcription:v1:${raw}`))
  // Padding keeps two digits per byte: 10 becomes "0a", and the 32 bytes make 64 characters.
  return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join('')
}

/*
 * Checks toOutcome against a table of reports; the first two rows show that a telling connection
 * status outweighs a readiness of 'ready'.
 */
import { expect, it } from 'vitest'
import { toOutcome, type SetupReport } from './to-outcome.ts'

it.each<[SetupReport, string]>([
  [{ connectionStatus: 'offline', readinessState: 'ready' }, 'connected'],
  [{ connectionStatus: 'revoked', readinessState: 'ready' }, 'connect_failed'],
  [{ connectionStatus: 'disconnected', readinessState: 'ready' }, 'ready'],
  [{}, 'skipped']
])('reports %o as %s', (report, outcome) => {
  expect(toOutcome(report)).toBe(outcome)
})

/*
 * Starts from a connection that lacks nothing and checks which reason each change to it brings
 * out.
 */
import { expect, it } from 'vitest'
import type { ImessageConnectionSnapshot } from './connection.ts'
import { deriveHistoryImportCapability } from './history-import-capability.ts'

const ready = { status: 'online', connectionId: 'one', deviceKeyVerifiedAt: '2026-01-01T00:00:00.000Z', syncEnabled: true }

// The row that lacks both the key and the consent fixes their order: the key is named first.
it.each<[Partial<ImessageConnectionSnapshot>, string | undefined]>([
  [{}, undefined],
  [{ connectionId: null }, 'not-connected'],
  [{ status: 'disconnected' }, 'not-connected'],
  [{ status: 'connecting' }, 'connection-offline'],
  [{ status: 'unverified' }, 'connection-not-verified'],
  [{ status: 'conflict' }, 'connection-revoked'],
  [{ deviceKeyVerifiedAt: null, syncEnabled: false }, 'device-key-not-verified'],
  [{ syncEnabled: false }, 'sync-consent-missing']
])('names what a connection with %j lacks', (change, reason) => {
  // `toEqual` ignores undefined properties, so the first row's `reason: undefined` matches a
  // result without a reason.
  expect(deriveHistoryImportCapability({ ...ready, ...change } as ImessageConnectionSnapshot)).toEqual({ available: !reason, reason })
})

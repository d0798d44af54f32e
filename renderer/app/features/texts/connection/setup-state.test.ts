import { expect, it } from 'vitest'
import type { ImessageConnectionSnapshot } from '#shared/texts/connection.ts'
import { NOON, snapshot } from '../testing/text-records.ts'
import { connectionCheckedText } from '../time-texts.ts'
import { deriveImessageSetupState } from './setup-state.ts'

const failed = { deviceVerificationFailed: true, deviceKeyVerifiedAt: null }

it.each<[Partial<ImessageConnectionSnapshot>, object]>([
  [{}, { kind: 'connected', lastSyncedAt: NOON }],
  [{ syncEnabled: false }, { kind: 'sync-off' }],
  [{ deviceKeyVerifiedAt: null }, { kind: 'connecting' }],
  [{ status: 'unverified' }, { kind: 'connecting' }],
  [{ status: 'disconnected', ...failed }, { kind: 'not-set-up' }],
  [
    { ...failed, deviceVerificationFailure: 'network' },
    { reason: 'setup-incomplete', action: 'retry-setup', actionLabel: 'Try again' }
  ],
  [
    { status: 'unverified', ...failed },
    { reason: 'setup-incomplete', actionLabel: 'Reconnect' }
  ],
  [{ status: 'conflict' }, { reason: 'other-mac', action: null, actionLabel: '' }],
  [{ status: 'revoked' }, { reason: 'disconnected-elsewhere' }],
  [{ status: 'error' }, { reason: 'connect-failed' }]
])('reads the connection %o as %o', (changes, state) => {
  expect(deriveImessageSetupState({ snapshot: snapshot(changes), readiness: 'initialization-error' })).toMatchObject(state)
})

it('calls no Mac connected that cannot read its messages', () => {
  expect(deriveImessageSetupState({ snapshot: snapshot(), readiness: 'permission-required' })).toMatchObject({ reason: 'full-disk-access' })
})

it('never says that the connection was checked in the future', () => {
  expect(connectionCheckedText(NOON, Date.parse(NOON) - 60_000)).toBe('checked a few seconds ago')
})

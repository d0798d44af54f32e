/*
 * Checks which permissions count as missing for a given system status. The helper starts from a
 * status that lacks nothing, and each row overrides part of it or passes no status at all.
 */
import { expect, it } from 'vitest'
import type { PermissionsStatus } from '#shared/permissions/permissions-status.ts'
import { getMissingPermissions } from './get-missing-permissions.ts'

/**
 * Screen capture and accessibility are denied from the start, so the row without changes shows
 * that neither counts as missing.
 */
const status = (changes: Partial<PermissionsStatus>): PermissionsStatus => ({
  microphone: 'granted',
  screenRecording: 'granted',
  screenCapture: 'denied',
  accessibility: 'denied',
  systemAudioDetail: 'dedicated-granted',
  ...changes
})

it.each<[Partial<PermissionsStatus> | undefined, string[]]>([
  [undefined, ['microphone', 'screenRecording']],
  [{}, []],
  [{ microphone: 'denied' }, ['microphone']],
  [{ screenRecording: 'not-determined' }, ['screenRecording']],
  [{ microphone: 'restricted' }, ['microphone']],
  [{ microphone: 'unavailable' }, []],
  [{ screenRecording: 'denied', systemAudioDetail: 'unavailable' }, []]
])('with %j lacks %j', (changes, missing) => {
  expect(getMissingPermissions(changes && status(changes))).toEqual(missing)
})

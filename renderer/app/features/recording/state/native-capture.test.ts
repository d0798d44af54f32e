/*
 * Checks which states of the recording store count as capturing a given meeting, through the hook
 * and through the plain function. Both read the one shared store, which the tests set directly.
 */
import { act, cleanup, renderHook } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { isNativeCaptureActiveFor, useIsNativeCaptureActiveFor } from './native-capture.ts'
import { useRecordingStore, type RecordingStoreState } from './recording-store.ts'

afterEach(() => {
  cleanup()
  // The store outlives a test, so without this the next one would start from the state left
  // behind.
  useRecordingStore.setState(useRecordingStore.getInitialState())
})

it('follows the recording of the one meeting, also while the stream is opened again', () => {
  const { result } = renderHook(() => [
    useIsNativeCaptureActiveFor('m1'),
    useIsNativeCaptureActiveFor('m2'),
    useIsNativeCaptureActiveFor(undefined)
  ])
  expect(result.current).toEqual([false, false, false])
  act(() => useRecordingStore.setState({ status: 'synced', meetingId: 'm1' }))
  expect(result.current).toEqual([true, false, false])
  // The merge keeps meetingId 'm1', so the idle status alone would read as not recording; the
  // reconnecting flag is what keeps it active.
  act(() => useRecordingStore.setState({ status: 'idle', isReconnecting: true }))
  expect(result.current).toEqual([true, false, false])
  expect(isNativeCaptureActiveFor('m1')).toBe(true)
  act(() => useRecordingStore.setState({ status: 'processing', isReconnecting: false }))
  expect(result.current).toEqual([false, false, false])
})

it.each<[Partial<RecordingStoreState>, boolean]>([
  [{ status: 'recording' }, true],
  [{ status: 'synced' }, true],
  [{ status: 'idle', isReconnecting: true }, true],
  [{ status: 'processing' }, false],
  [{ status: 'recording', meetingId: 'other' }, false],
  [{ isReconnecting: true, meetingId: 'other' }, false]
])('%j: records the meeting itself is %s', (state, expected) => {
  // The row is spread last and overrides these defaults: a row without a status is tested as
  // 'idle', one without a meetingId as 'm'.
  useRecordingStore.setState({ status: 'idle', meetingId: 'm', isReconnecting: false, ...state })
  expect(isNativeCaptureActiveFor('m')).toBe(expected)
})

/*
 * Drives a FollowedRecording through a bare event emitter in place of the recorder and checks what
 * its getters give after each sequence of events. The order of events is the subject: video and
 * speaker trouble may arrive before a start, and late events may follow an ending. Each case
 * builds its own emitter and state, so nothing carries over between them.
 */
import { EventEmitter } from 'node:events'
import { expect, it } from 'vitest'
import { type FollowedRecorder, FollowedRecording } from './followed-recording.ts'

function follow() {
  // One object is shared with getState, so a test that changes isRecording here changes what the
  // next interruption event sees.
  const state = { isRecording: false }
  const service = Object.assign(new EventEmitter(), { getState: () => state })
  const recording = new FollowedRecording(service as unknown as FollowedRecorder)
  return {
    service,
    state,
    recording,
    start: (meetingId: string) => service.emit('recording:started', { windowId: 'w', startedAt: 1, meetingId })
  }
}

it('keeps a video that was told before the start, and its picture for the transcript alone', () => {
  const { recording, start } = follow()
  recording.updateVideo({ meetingId: 'm', status: 'recording', previewDataUrl: 'data:image/jpeg;base64,AA' })
  start('m')
  // The snapshot leaves the picture out, while previewState hands it on, and does so only while
  // the video's status is 'recording'.
  expect(recording.snapshot?.video).toEqual({ meetingId: 'm', status: 'recording' })
  expect(recording.previewState?.video?.previewDataUrl).toBe('data:image/jpeg;base64,AA')
})

it('shows trouble while a recording goes on, and no recording after a stop that failed', () => {
  const { service, recording, start } = follow()
  start('m')
  service.emit('recording:error', { type: 'gateway-stream-failed' })
  expect([recording.snapshot?.status, recording.previewState?.hasError]).toEqual(['error', true])
  service.emit('recording:error', { type: 'recording-stop-failed' })
  expect([recording.snapshot, recording.previewState]).toEqual([undefined, undefined])
})

it('carries neither trouble nor video into the next recording', () => {
  const { service, recording, start } = follow()
  // With no recording yet, this only sets a flag, which the following start turns into its first
  // status.
  service.emit('recording:speaker-unavailable')
  start('first')
  recording.updateVideo({ meetingId: 'first', status: 'ready' })
  expect(recording.snapshot?.status).toBe('speaker-unavailable')
  service.emit('recording:ended')
  start('second')
  expect(recording.snapshot?.status).toBe('recording')
  expect(recording.video).toBeUndefined()

  // The next one is heard before the last words are here.
  service.emit('recording:ending', { windowId: 'w' })
  service.emit('recording:speaker-unavailable')
  // The 'ending' before has already cleared the second recording, so this event returns early. If
  // it reset the flag as well, the third would wrongly start as 'recording'.
  service.emit('recording:ended', { windowId: 'w' })
  start('third')
  expect(recording.snapshot?.status).toBe('speaker-unavailable')

  // The fourth is stopped before its start is through.
  service.emit('recording:ended', { windowId: 'w' })
  service.emit('recording:speaker-unavailable')
  // No recording was shown for the fourth, so 'ended' would not clear the flag; this event does.
  service.emit('recording:unwanted', { meetingId: 'fourth' })
  start('fifth')
  expect(recording.snapshot?.status).toBe('recording')
})

it('shows no recording any more from the stop on, whatever its last words bring', () => {
  const { service, recording, start } = follow()
  let endings = 0
  recording.on('ended', () => endings++)
  start('m')
  service.emit('recording:ending', { windowId: 'w' })
  service.emit('recording:reconnecting', {})
  service.emit('recording:ended', { windowId: 'w' })
  // One ending is counted for two events, because the second finds no recording left.
  expect([recording.snapshot, recording.previewState, endings]).toEqual([undefined, undefined, 1])
})

it('shows a start that waits for its connection, until it records or is stopped, and not that kept words are written down', () => {
  const { service, state, recording, start } = follow()
  const statuses: unknown[] = []
  for (const event of ['started', 'ended'] as const) recording.on(event, () => statuses.push(event))
  const wait = (change: object) => service.emit('recording:interruption', [{ meetingId: 'm', waitsFor: 'connection', ...change }])
  wait({ meetingTitle: 'Demo' })
  expect(recording.snapshot).toMatchObject({ meetingId: 'm', title: 'Demo', status: 'reconnecting' })
  // The page tells this once.
  recording.updateVideo({ meetingId: 'm', status: 'ready', awaitingSource: true })
  state.isRecording = true
  // An empty list would normally end what is shown. As isRecording is already true, it is ignored,
  // and the video survives until the start.
  service.emit('recording:interruption', [])
  start('m')
  expect([recording.snapshot?.status, statuses]).toEqual(['recording', ['started', 'started']])
  expect(recording.video?.awaitingSource).toBe(true)

  state.isRecording = false
  service.emit('recording:ended', {})
  for (const change of [{ isOver: true }, { waitsFor: 'microphone' }]) {
    // Shows the waiting recording anew in each round, so that the change after it has something to
    // take away.
    wait({})
    wait(change)
    expect(recording.snapshot).toBeUndefined()
  }
  service.emit('recording:started', { windowId: 'w', startedAt: 1, meetingId: 'm', isOver: true })
  expect(recording.snapshot).toBeUndefined()
})

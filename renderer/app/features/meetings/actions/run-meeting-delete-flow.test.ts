/*
 * Runs the flow against a fake recording whose state is swapped when it is finalized, and compares
 * the ordered log of steps. An error's message is logged as the last step, so a row without
 * "delete" shows that the meeting was left alone.
 */
import { expect, it } from 'vitest'
import { runMeetingDeleteFlow } from './run-meeting-delete-flow.ts'

interface Recording {
  session?: string
  isPaused?: boolean
  isStarting?: boolean
  isLive?: boolean
}

// Each row gives the state before finalizing, then the state after it or the error that finalizing
// throws, then the expected log.
it.each<[string, Recording, Recording | Error, string[]]>([
  ['without a recording', {}, {}, ['delete']],
  ['that is being recorded', { session: 's', isLive: true }, {}, ['finalize s', 'delete']],
  ['that was paused', { isPaused: true }, {}, ['finalize undefined', 'delete']],
  ['whose start is under way', { session: 's', isStarting: true }, {}, ['Recording is still starting. Please try again.']],
  ['whose session is not known yet', { isLive: true }, {}, ['Recording is still starting. Please try again.']],
  ['whose speech is not saved', { session: 's' }, new Error('unsaved'), ['finalize s', 'unsaved']],
  ['whose session stays open', { session: 's' }, { session: 's' }, ['finalize s', 'A recording is still active. Please try again.']],
  ['that is resumed meanwhile', { session: 's' }, { isStarting: true }, ['finalize s', 'Recording is still starting. Please try again.']]
])('deletes a meeting %s only once nothing records it', async (_, before, after, expected) => {
  const steps: string[] = []
  // The operations read this on each call, so the flow's second look sees what finalizing left
  // behind.
  let now = before
  await runMeetingDeleteFlow({
    getActiveSessionId: async () => now.session,
    hasUnfinishedRecording: () => now.isPaused === true,
    isRecordingStarting: () => now.isStarting === true,
    isNativeRecordingActive: () => now.isLive === true,
    async finalizeRecording(sessionId) {
      steps.push(`finalize ${sessionId}`)
      if (after instanceof Error) throw after
      now = after
    },
    async deleteMeeting() {
      steps.push('delete')
      return 'done'
    }
  }).catch(({ message }: Error) => steps.push(message))
  expect(steps).toEqual(expected)
})

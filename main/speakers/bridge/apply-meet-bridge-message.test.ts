/*
 * Plays extension reports into a recording's sink and checks which name the next sentence gets.
 * The clock reads 0 throughout, so a report's time is also its distance from now.
 */
import { expect, it, vi } from 'vitest'
import type { ExtensionReport } from '#shared/speakers/bridge-protocol.ts'
import { beginNamedRecording } from '../test-support/named-recording.ts'
import { applyMeetBridgeMessage } from './apply-meet-bridge-message.ts'

vi.mock('../../core/log/main-log.ts')
vi.useFakeTimers()

const ana = { type: 'active-speaker-changed', participantId: 'p1', participantName: 'Ana', selfSpeaking: false, layout: 'tab' } as const
const beside = (participantName: string | null): ExtensionReport => ({
  type: 'meet-participants-changed',
  selfParticipantIds: ['me'],
  soleRemote: { participantId: 'p2', participantName }
})

// A report from 61 seconds ago is past the 60-second limit and is moved to now, so it still names
// the sentence. One from 59 seconds ago keeps its own time, which is too old for that. Where the
// speaker report has no name, Bo comes from the participants report.
it.each<[ExtensionReport[], number, string | undefined]>([
  [[beside(null), ana], 0, 'Ana'],
  [[beside(null), ana], 6000, 'Ana'],
  [[beside(null), ana], -61_000, 'Ana'],
  [[beside(null), ana], -59_000, undefined],
  [[beside(null), { ...ana, participantId: 'me' }], 0, undefined],
  [[beside('Bo'), { ...ana, participantName: null }], 0, 'Bo'],
  [[beside('Bo'), { ...ana, selfSpeaking: true }], 0, undefined],
  [[beside(null), ana, { type: 'meeting-ended' }], 0, undefined]
])('names a sentence by what the extension says, and by its clock unless that is far off (%#)', (reports, observedAtMs, name) => {
  const { service, nameOfNextSentence } = beginNamedRecording()
  for (const report of reports) applyMeetBridgeMessage({ message: { v: 1, observedAtMs, ...report }, sink: service.meetSink()!, now: 0 })
  expect(nameOfNextSentence()).toBe(name)
})

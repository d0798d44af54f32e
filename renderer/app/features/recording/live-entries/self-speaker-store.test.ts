/*
 * Records one sentence of the user's own, then looks up the speaker name for that user and for
 * another.
 */
import { expect, it } from 'vitest'
import { FakeRecorder } from '../testing/fake-recorder.tsx'
import { readSelfSpeakers, useSelfSpeaker, useSelfSpeakerStore } from './self-speaker-store.ts'

it('knows after a restart which saved sentences are the user’s own, and takes nobody else for them', async () => {
  const app = new FakeRecorder()
  const page = await app.openPage()
  app.record()
  app.say('That is a good question.', { isHost: true })
  page.unmount()

  // Rereading storage stands in for the restart, since the module's store would otherwise still
  // hold the name in memory.
  useSelfSpeakerStore.setState({ speakerByRecorded: readSelfSpeakers() })
  const speakerFor = async (userId: string) => (await app.openPage(() => useSelfSpeaker('m1'), userId)).hook.current
  expect([await speakerFor('ann'), await speakerFor('ben')]).toEqual(['Speaker 2', null])
})

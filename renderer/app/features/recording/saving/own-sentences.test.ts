/*
 * The first test sends sentences through the whole saving path and the second calls the storage
 * functions directly. Both rest on counts: a sentence is the user's own only if it was said at
 * least as often as it was saved.
 */
import { expect, it } from 'vitest'
import { FakeRecorder, pass } from '../testing/fake-recorder.tsx'
import { ownSentencesIn, rememberOwnSentence } from './own-sentences.ts'

it('knows the user’s own saved sentences from those of a colleague who goes by the same name', async () => {
  const app = new FakeRecorder()
  const page = await app.openPage()
  app.record()
  app.say('The price is fine.', { isHost: true })
  app.say('Yes.', { isHost: true })
  app.say('Who is that?')
  await pass(1)
  page.unmount()

  const colleague = ['I will send you the contract.', 'Yes.'].map((text) => ({ speaker: app.attached[0]!.speaker, text }))
  const sentences = [...app.attached, ...colleague]
  // "Yes." is saved twice but was said once by ann, and 1 >= 2 fails, so it is nobody's.
  const ownOf = (userId: string, meetingId = 'm1') => sentences.filter(ownSentencesIn(sentences, userId, meetingId)).map(({ text }) => text)
  expect([ownOf('ann'), ownOf('ben'), ownOf('ann', 'm2')]).toEqual([['The price is fine.'], [], []])
})

it('forgets the oldest meeting when there are too many', () => {
  const sentence = { speaker: 'Speaker 1', text: 'Hello.' }
  const isKnown = (meetingId: string) => ownSentencesIn([sentence], 'ann', meetingId)(sentence)
  // Numbers 0 to 500 make 501 meetings, one above the limit, so the last write pushes one out.
  for (let meeting = 0; meeting <= 500; meeting++) rememberOwnSentence('ann', `old-${meeting}`, sentence)
  expect([isKnown('old-0'), isKnown('old-1'), isKnown('old-500')]).toEqual([false, true, true])
})

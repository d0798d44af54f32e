import { once } from 'node:events'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it, onTestFinished, vi } from 'vitest'
import { buildSettings } from '#main/core/build-settings.ts'
import { storeSession } from '#main/core/session/stored-session.ts'
import { createRecordingProvider } from '#main/transcription/create-recording-provider.ts'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { app } from '#native/shell/app.ts'
import type { TranscriptSegment } from '#packages/transcription-protocol/index.ts'
import { type Backend, startBackend } from '../backend/start-backend.ts'
import { PATIENCE_MS } from './support/patience.ts'
import { misdatedMs, reads } from './support/spoken-text.ts'

const OWN = ['I will send you the contract on Monday morning.', 'I think that is a very good question.'] as const
const FAR = ['We would like to see the price for twenty people.', 'Can you tell me more about the security of your product?'] as const

const WISHES = { echoCancellation: false, echoCancellationSameDeviceBypass: false, echoCancellationStockConfig: false }

let sound: VirtualSound
let backend: Backend

beforeAll(async () => {
  sound = await VirtualSound.start()
  for (const [name, value] of Object.entries(sound.environment)) vi.stubEnv(name, value)
  backend = await startBackend()
  buildSettings.webappUrl = backend.origin
  buildSettings.realtimeHost = new URL(backend.origin).host
  app.setPath('userData', mkdtempSync(join(tmpdir(), 'transcription-')))
  const user = backend.records.of('user').all()[0]!
  const { token, organization_id: orgId } = backend.signIns.signIn(user.id)!
  storeSession({ token, userId: user.id, orgId, userEmail: user.email })
})
afterAll(async () => {
  await backend.close()
  await sound.stop()
})

it('writes down both sides of a call and when it was said, also when the connection breaks between two and the next is slow', async () => {
  const provider = createRecordingProvider()
  await provider.initialize()
  const written = { own: [] as TranscriptSegment[], far: [] as TranscriptSegment[] }
  provider.on('provider:realtime-transcript', ({ segment, isPartial }) => {
    if (!isPartial) written[segment.isHost ? 'own' : 'far'].push(segment)
  })
  const sentencesWritten = (count: number) =>
    vi.waitFor(() => expect([written.own.length, written.far.length]).toEqual([count, count]), PATIENCE_MS)
  const streamsHeard = (count: number) =>
    vi.waitFor(() => {
      const { identities, audioCapture } = provider.diagnosticsSnapshot()
      expect([identities.length, audioCapture?.systemAudio.flowing]).toEqual([count, true])
    }, PATIENCE_MS)

  /** What was said a moment ago is still on its way through the devices. */
  const allIsSent = () => {
    const framesSent = () => provider.diagnosticsSnapshot().framesSent
    const enough = framesSent() + 5
    return vi.waitFor(() => expect(framesSent()).toBeGreaterThan(enough), PATIENCE_MS)
  }
  const said: { from: number; to: number }[] = []
  const sayBoth = async (sentence: 0 | 1) => {
    const from = Date.now()
    await Promise.all([sound.say(OWN[sentence], 'room'), sound.say(FAR[sentence], 'speakers', 'kal16')])
    said.push({ from, to: Date.now() })
  }

  const log = provider.sounds.begin({})
  const recording = await provider.startRecording({ log, hearing: provider.hear(WISHES, log) })
  await streamsHeard(1)
  await sayBoth(0)
  await allIsSent()
  // What the gateway has yet to understand isn't lost with the connection.
  backend.gateway.misbehave({ now: { kind: 'drop' }, refuseSessions: 1, next: [{ kind: 'late', ms: 4000 }] })
  await streamsHeard(2)
  await sentencesWritten(1)
  await sayBoth(1)
  await allIsSent()
  await provider.stopRecording(recording)

  await sentencesWritten(2)
  for (const [side, spoken] of [
    [written.own, OWN],
    [written.far, FAR]
  ] as const) {
    for (const [index, { text, startTime, endTime }] of side.entries()) {
      expect(text).toSatisfy((read: string) => reads(read, spoken[index]!), spoken[index])
      expect(misdatedMs(said[index]!, recording.heardSince + startTime, endTime - startTime)).toBeLessThan(2000)
    }
  }
  await provider.cleanup()
})

it('writes down a sentence in whose midst the connection breaks, though nobody remembers its beginning when it is back', async () => {
  const provider = createRecordingProvider()
  const [shown, written]: [string[], string[]] = [[], []]
  provider.on('provider:realtime-transcript', ({ segment, isPartial }) => void (isPartial ? shown : written).push(segment.text))
  const reconnected = once(provider, 'provider:reconnected')
  const log = provider.sounds.begin({})
  const recording = await provider.startRecording({ log, hearing: provider.hear(WISHES, log) })
  const sentence = `${FAR[0]} ${OWN[0]}`.replace('.', ' and')
  const speaking = sound.say(sentence, 'room')
  await vi.waitFor(() => expect(shown.at(-1)?.split(' ').length).toBeGreaterThan(5), PATIENCE_MS)
  backend.gateway.misbehave({ now: { kind: 'drop' }, refuseSessions: 3 })
  await Promise.all([speaking, reconnected])
  await provider.stopRecording(recording)
  expect(written.join(' ')).toSatisfy((read: string) => reads(read, sentence))
  await provider.cleanup()
})

it('writes down at the next start of the app what was said before a quit', async () => {
  const earlier = createRecordingProvider()
  await earlier.initialize()
  const log = earlier.sounds.begin({ meeting: 'demo' })
  await earlier.hear(WISHES, log).opened
  const from = Date.now()
  await Promise.all([sound.say(OWN[0], 'room'), sound.say(FAR[0], 'speakers', 'kal16')])
  const to = Date.now()
  await earlier.cleanup()
  log.keep()

  const provider = createRecordingProvider()
  const [left, ...others] = provider.sounds.left()
  expect([left?.about, others]).toEqual([{ meeting: 'demo' }, []])
  const written: TranscriptSegment[] = []
  provider.on('provider:realtime-transcript', ({ segment, isPartial }) => {
    if (!isPartial) written.push(segment)
  })
  const ended = once(provider, 'provider:recording-ended')
  const { heardSince } = await provider.startRecording({ log: left!.log })
  await ended
  for (const [isHost, said] of [
    [true, OWN[0]],
    [false, FAR[0]]
  ] as const) {
    const sentences = written.filter((segment) => segment.isHost === isHost)
    expect(sentences.map(({ text }) => text).join(' ')).toSatisfy((read: string) => reads(read, said))
    for (const { startTime, endTime } of sentences)
      expect(misdatedMs({ from, to }, heardSince + startTime, endTime - startTime)).toBeLessThan(2000)
  }
  expect([await sound.isRecorded(), provider.sounds.left()]).toEqual([false, []])
  await provider.cleanup()
})

it('writes down each side once, from its first words on, when the microphone hears the loudspeakers', async () => {
  onTestFinished(await sound.openSpeakers())
  const provider = createRecordingProvider()
  const written = { own: [] as string[], far: [] as string[] }
  provider.on('provider:realtime-transcript', ({ segment, isPartial }) => {
    if (!isPartial) written[segment.isHost ? 'own' : 'far'].push(segment.text)
  })
  const log = provider.sounds.begin({})
  const recording = await provider.startRecording({ log, hearing: provider.hear(WISHES, log) })
  await vi.waitFor(() => expect(provider.diagnosticsSnapshot().audioCapture?.systemAudio.flowing).toBe(true), PATIENCE_MS)
  await sound.say(FAR[0], 'speakers', 'kal16')
  await sound.say(OWN[0], 'room')
  await sound.say(FAR[1], 'speakers', 'kal16')
  await sound.say(OWN[1], 'room')
  await provider.stopRecording(recording)
  for (const [side, said] of [
    [written.own, OWN],
    [written.far, FAR]
  ] as const) {
    expect(side.join(' ')).toSatisfy((read: string) => reads(read, said.join(' ')), said.join(' '))
  }
  await provider.cleanup()
})

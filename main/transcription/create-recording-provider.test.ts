/*
 * Runs the provider that createRecordingProvider builds against a test sound system and a scripted
 * gateway. The setup stores a session and points the build settings at the gateway before a
 * provider is made. One test measures how soon sound reaches the log, the other whether each side
 * of a call lands on its own channel.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it, onTestFinished, vi } from 'vitest'
import { loudness } from '#native/audio/test-support/loudness.ts'
import { provideSound } from '#native/audio/test-support/provide-sound.ts'
import { replaceProgram } from '#native/audio/test-support/replace-program.ts'
import type { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { app } from '#native/shell/app.ts'
import { buildSettings } from '../core/build-settings.ts'
import { storeSession } from '../core/session/stored-session.ts'
import { createRecordingProvider } from './create-recording-provider.ts'
import { ScriptedGateway } from './test-support/scripted-gateway.ts'

let sound: VirtualSound
let gateway: ScriptedGateway

provideSound((started) => (sound = started))
beforeAll(async () => {
  // A fresh temporary folder keeps the stored session apart from real user data.
  app.setPath('userData', mkdtempSync(join(tmpdir(), 'create-recording-provider-')))
  storeSession({ token: 't1', userId: 'ann', orgId: 'acme', userEmail: '' })
  gateway = await ScriptedGateway.open()
  buildSettings.webappUrl = `http://${gateway.host}`
  buildSettings.realtimeHost = gateway.host
})
afterAll(() => gateway.close())

const wishes = { echoCancellation: false, echoCancellationSameDeviceBypass: false, echoCancellationStockConfig: false }

it('hears what is said as the button is pressed, though the sound server leaves every question unanswered', async () => {
  replaceProgram('pactl', 'exec sleep 60')
  const provider = createRecordingProvider()
  // Registered at once, so that the provider is cleaned up even when an expectation fails.
  onTestFinished(() => provider.cleanup())
  const log = provider.sounds.begin({})
  const pressedAt = Date.now()
  provider.hear(wishes, log)
  // The long wait only allows for a slow machine. What counts is the log's own time below: 2500 ms
  // is less than the three seconds of a single question, so hearing cannot have waited for one to
  // be given up.
  await vi.waitFor(() => expect(log.isEmpty).toBe(false), 15_000)
  // Each question is given up after three seconds.
  expect(log.nextHeardAt - pressedAt).toBeLessThan(2500)
})

it('records both sides of a call, each on its track', { timeout: 40_000 }, async () => {
  const provider = createRecordingProvider()
  await provider.initialize()
  const log = provider.sounds.begin({})
  const recording = await provider.startRecording({ log, hearing: provider.hear(wishes, log) })
  /** How loud each side was since the last look. */
  const listen = () => {
    // Taking the chunks out of the gateway's list makes the next call measure new sound only.
    const heard = Buffer.concat(gateway.lastStream.audio.splice(0))
    return [0, 1].map((channel) => loudness(heard, { channels: 2, channel }))
  }
  // Until system audio flows, a silent far side would prove nothing.
  await vi.waitFor(() => expect(provider.diagnosticsSnapshot().audioCapture?.systemAudio.flowing).toBe(true), 15_000)

  // Throws away what arrived before the first sentence.
  listen()
  await sound.say('Good morning, this is my side of the call', 'room')
  const [own, ownOnFarSide] = listen()
  // Channel 0 must be above -40 and channel 1 below -60, so the user's voice has to be clearly
  // absent from the far side.
  expect(own).toBeGreaterThan(-40)
  expect(ownOnFarSide).toBeLessThan(-60)

  await sound.say('And this is what the others say', 'speakers')
  // A busy machine takes its time to bring it here.
  await vi.waitFor(() => expect(listen()[1]).toBeGreaterThan(-40), 15_000)
  // The recording is stopped before the provider that made it is cleaned up.
  await provider.stopRecording(recording)
  await provider.cleanup()
})

import { beforeEach, expect, it, vi } from 'vitest'
import { pass, PlayedComputer } from './played-computer.tsx'
import { ScriptedMicrophone } from './scripted-microphone.ts'

const { microphone } = vi.hoisted(() => ({ microphone: {} as { current: ScriptedMicrophone } }))
vi.mock('#main/transcription/create-recording-provider.ts', async () => {
  const { ScriptedMicrophone } = await import('./scripted-microphone.ts')
  return { createRecordingProvider: () => (microphone.current = new ScriptedMicrophone()) }
})

let computer: PlayedComputer
let mic: ScriptedMicrophone
beforeEach(async () => {
  mic = microphone.current
  computer = await PlayedComputer.start(mic)
})

it('records a new note', async () => {
  await computer.pressNewNote()
  mic.say('Hello')
  await pass(1000)
  expect(computer.transcripts).toEqual({ 'note-1': ['Hello'] })
  expect(computer.path).toBe('/meetings/note-1')
})

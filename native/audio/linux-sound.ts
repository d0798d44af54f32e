import type { ChildProcess } from 'node:child_process'
import { readFileSync } from 'node:fs'
import type { AudioOutputType } from './audio-module.ts'
import type { SoundEventSubject } from './sound-events.ts'
import {
  askServer,
  defaultDevices,
  keepRecorder,
  outputTypeOf,
  UNTOLD,
  type PlayingStream,
  type RecordingStream,
  type SoundDevice,
  type SoundStream
} from './sound-server.ts'

/*
 * What the helper program knows on Windows, the app finds out by itself on Linux. Programs go by the names that they have on Windows,
 * such as "zoom.exe". Titles and names can hold anything: they are only ever compared, as the whole values that they are.
 */

/** Who records a microphone, without the processes of this app. */
export async function captureApps(): Promise<string[]> {
  const [sources, streams] = await Promise.all([
    askServer<SoundDevice[]>('list', 'sources'),
    askServer<RecordingStream[]>('list', 'source-outputs')
  ])
  // Who records an output does not hold a microphone.
  const outputs = sources.filter((source) => source.monitor_source).map(({ index }) => index)
  const atMicrophones = streams.filter(({ corked, source }) => !corked && !outputs.includes(source))
  return atMicrophones.filter(({ properties }) => !isOwn(Number(properties['application.process.id']))).flatMap(programOf)
}

/** What the sound of a program comes out of, or while it plays nothing, that of the others. */
export async function outputTypeFor(program: string | undefined): Promise<AudioOutputType> {
  const followed = await outputOf(program)
  if (followed) return outputTypeOf(followed)
  const [{ sink }, outputs] = await Promise.all([defaultDevices(), askServer<SoundDevice[]>('list', 'sinks')])
  return outputTypeOf(outputs.find(({ name }) => name === sink))
}

/** The server has no news when another program is to be followed. */
const FOLLOWED_LOOK_MS = 1000

/**
 * Takes the recorder of what the computer plays to the output on which the program plays that is to be followed at the moment, and while
 * that plays nothing, to the default one. Everything that comes out there is heard.
 */
export function followSound(recorder: ChildProcess, followed: () => string | undefined): void {
  let program = followed()
  const look = setInterval(() => {
    if (program === followed()) return
    program = followed()
    move()
  }, FOLLOWED_LOOK_MS)
  recorder.on('close', () => clearInterval(look))
  // Each question starts a program, and somebody always plays something: that matters only when it can be the one to be followed.
  const subjects = (): SoundEventSubject[] => ['server', 'source-output', ...(program ? (['sink-input'] as const) : [])]
  const move = keepRecorder(recorder, subjects, async () => {
    const output = await outputOf(program)
    if (!output) return '@DEFAULT_MONITOR@'
    // On PipeWire an output and what records it have the same number.
    return output.monitor_source === UNTOLD ? String(output.index) : output.monitor_source
  })
}

async function outputOf(program: string | undefined): Promise<SoundDevice | undefined> {
  if (!program) return undefined
  const [streams, outputs] = await Promise.all([
    // On PipeWire a single strange stream can keep the server from telling of any.
    askServer<PlayingStream[]>('list', 'sink-inputs').catch(() => []),
    askServer<SoundDevice[]>('list', 'sinks')
  ])
  const stream = streams.find((one) => !one.corked && programOf(one)[0]?.toLowerCase() === program)
  return outputs.find(({ index }) => index === stream?.sink)
}

/** None for what the sound server itself plays or records. */
function programOf({ properties }: SoundStream): string[] {
  // Marked after an update that replaced the running program.
  const name = properties['application.process.binary']?.replace(/ \(deleted\)$/, '')
  if (name === undefined) return []
  if (name.startsWith('chromium')) return ['chrome.exe']
  if (name.startsWith('firefox')) return ['firefox.exe']
  return [`${name === 'teams-for-linux' ? 'ms-teams' : name.replace(/-(bin|browser)$/, '')}.exe`]
}

/**
 * Whether a process is this one or one of its helpers. What it has set off in a session of its own, such as the browser for the link of
 * a meeting, is another program.
 */
function isOwn(pid: number): boolean {
  if (pid === process.pid) return true
  try {
    const status = readFileSync(`/proc/${pid}/stat`, 'utf8')
    // The name in brackets can hold anything, and only numbers follow it.
    const [, parent, , session] = status
      .slice(status.lastIndexOf(')') + 2)
      .split(' ')
      .map(Number)
    return session !== pid && isOwn(parent!)
  } catch {
    return false
  }
}

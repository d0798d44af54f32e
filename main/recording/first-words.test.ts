/*
 * Presses record while `parec` and `pactl` are replaced by scripts that only sleep, and notes
 * child processes in the order Node announces them. The order of that list is what the test
 * judges.
 */
import type { ChildProcess } from 'node:child_process'
import { subscribe, unsubscribe } from 'node:diagnostics_channel'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { replaceProgram } from '#native/audio/test-support/replace-program.ts'
import { app } from '#native/shell/app.ts'
import { storeSession } from '../core/session/stored-session.ts'
import { recordingService } from './recording-service.ts'

it('starts no other program before the recorder of the microphone, since the user speaks from the press on', async () => {
  app.setPath('userData', mkdtempSync(join(tmpdir(), 'first-words-')))
  storeSession({ token: 't1', userId: 'ann', orgId: 'acme', userEmail: '' })
  replaceProgram('parec', 'exec sleep 60')
  replaceProgram('pactl', 'exec sleep 60')
  const started: ChildProcess[] = []
  // Keeps the process object; its `spawnfile` is read later, whenever `programs()` is called.
  const note = (message: unknown) => void started.push((message as { process: ChildProcess }).process)
  // Has to come before the press, or the first program would be missed.
  subscribe('child_process', note)
  onTestFinished(() => void unsubscribe('child_process', note))

  const { recordings } = recordingService
  recordings.press({ meetingId: 'm1', meetingTitle: null, mode: 'adhoc' })
  onTestFinished(() => recordings.discard('m1'))
  const programs = () => started.map(({ spawnfile }) => spawnfile)
  // What follows the call and listens to the other side comes with the same press.
  await vi.waitFor(() => expect(programs()).toContain('pactl'), 30_000)
  // Checked only once `pactl` is in the list, so both have started by now and index 0 tells which
  // came first.
  expect(programs()[0]).toBe('parec')
})

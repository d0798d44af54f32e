import { execFileSync } from 'node:child_process'
import { mkdtempSync } from 'node:fs'
import { type FileHandle, open } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { replaceProgram } from '#native/audio/test-support/replace-program.ts'
import { replaceHelper } from '../../core/sound/test-support/replace-helper.ts'

/**
 * Until the end of the test, the programs that record the microphone and the computer only repeat what they are given. The answered
 * function opens their ends of the pipes, once they run.
 */
export function replaceRecorders(): () => Promise<[microphone: FileHandle, computer: FileHandle]> {
  const folder = mkdtempSync(join(tmpdir(), 'programs-'))
  const [microphone, computer] = [join(folder, 'microphone'), join(folder, 'computer')] as const
  execFileSync('mkfifo', [microphone, computer])
  // Whether this computer has a microphone doesn't matter here.
  process.env.PULSE_SERVER = 'unix:/nowhere'
  replaceProgram('parec', `exec cat ${microphone}`)
  replaceHelper(`exec cat ${computer}`)
  return () => Promise.all([open(microphone, 'w'), open(computer, 'w')])
}

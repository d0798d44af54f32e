import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { onTestFinished } from 'vitest'

/** Lets a shell script play the program that records the microphone, until the end of the test. */
export function replaceRecorder(script: string): void {
  const { PATH } = process.env
  onTestFinished(() => void (process.env.PATH = PATH))
  const folder = mkdtempSync(join(tmpdir(), 'recorder-'))
  writeFileSync(join(folder, 'parec'), `#!/bin/sh\n${script}\n`, { mode: 0o755 })
  process.env.PATH = folder + delimiter + PATH
}

import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { onTestFinished } from 'vitest'

/** Lets a shell script play a program until the end of the test. `parec` records the microphone, `pactl` asks the sound server. */
export function replaceProgram(name: 'parec' | 'pactl', script: string): void {
  const { PATH } = process.env
  onTestFinished(() => void (process.env.PATH = PATH))
  const folder = mkdtempSync(join(tmpdir(), 'program-'))
  writeFileSync(join(folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 })
  process.env.PATH = folder + delimiter + PATH
}

import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { onTestFinished } from 'vitest'
import { getAudioHelperPath } from '#native/audio/audio-helper.ts'
import { app } from '#native/shell/app.ts'

/**
 * Lets a shell script play the program that captures the computer's own sound, until the end of the test. Without a script the
 * program is missing.
 */
export function replaceHelper(script?: string, mode = 0o755): void {
  const resources = app.getPath('resources')
  onTestFinished(() => app.setPath('resources', resources))
  app.setPath('resources', join(mkdtempSync(join(tmpdir(), 'helper-')), 'resources'))
  if (script === undefined) return
  mkdirSync(dirname(getAudioHelperPath()), { recursive: true })
  writeFileSync(getAudioHelperPath(), `#!/bin/sh\n${script}\n`, { mode })
}

import { spawnSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { findBrowserProgram } from '#native/shell/browser-program.ts'

/** Whether programs can be confined here: some containers don't let them. */
export const canConfine = spawnSync('bwrap', ['--dev-bind', '/', '/', 'true']).status === 0

/**
 * The installed browser, confined as Ubuntu's is. Each start has a /tmp of its own, and where the app keeps its data, which is hidden
 * in a person's home, it may write nothing.
 */
export function confinedBrowser(home: string): string {
  const program = join(home, 'confined-browser')
  const script = `#!/bin/sh
    exec bwrap --dev-bind / / --tmpfs /tmp --bind "$HOME" "$HOME" --ro-bind "$XDG_CONFIG_HOME" "$XDG_CONFIG_HOME" \\
      --ro-bind /tmp/.X11-unix /tmp/.X11-unix --ro-bind "$XAUTHORITY" "$XAUTHORITY" ${findBrowserProgram()} "$@"`
  writeFileSync(program, script, { mode: 0o755 })
  return program
}

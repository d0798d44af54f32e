import { spawn } from 'node:child_process'
import { app } from '#native/shell/app.ts'
import { logger } from '../log/logger.ts'
import { markShuttingDown } from '../lifecycle/shutdown.ts'

/** Without a window there is nobody to show a page to: say why in plain words, wherever the user may look, and end. */
export function explainWindowFailure(error: unknown): void {
  markShuttingDown()
  const reason = error instanceof Error ? error.message : String(error)
  logger.error('The main window could not be opened:', error)
  process.stderr.write(`${app.name} could not open its window. ${reason}\n`)
  if (process.platform === 'linux' && process.env.DISPLAY) {
    const dialog = spawn(
      'zenity',
      ['--error', `--title=${app.name}`, '--no-markup', `--text=${app.name} could not open its window.\n\n${reason}`],
      {
        detached: true,
        stdio: 'ignore'
      }
    )
    dialog.on('error', () => {})
    dialog.unref()
  }
  app.exit(1)
}

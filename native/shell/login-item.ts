import { execFile } from 'node:child_process'
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { app } from './app.ts'

const run = promisify(execFile)

export type LoginItemStatus = 'enabled' | 'requires-approval' | 'not-registered'

/** Has macOS start a program whenever the user logs in. Other systems have no such entry. */
export class LoginItem {
  readonly #label: string
  readonly #command: readonly string[]

  /** The label is a reverse-domain name that no other program uses. */
  constructor(label: string, command: readonly string[]) {
    this.#label = label
    this.#command = command
  }

  async getStatus(): Promise<LoginItemStatus> {
    const isRegistered = await readFile(this.#file).catch(() => undefined)
    if (!isRegistered) return 'not-registered'
    return (await this.#isSwitchedOff()) ? 'requires-approval' : 'enabled'
  }

  async setEnabled(isEnabled: boolean): Promise<void> {
    if (!isEnabled) return await rm(this.#file, { force: true })
    await mkdir(dirname(this.#file), { recursive: true })
    await writeFile(this.#file, this.#launchAgent())
  }

  get #file(): string {
    return join(app.getPath('home'), 'Library', 'LaunchAgents', `${this.#label}.plist`)
  }

  /** The user can forbid it in the system's settings, which leaves our entry as it is. */
  async #isSwitchedOff(): Promise<boolean> {
    try {
      const { stdout } = await run('launchctl', ['print-disabled', `gui/${process.getuid?.()}`])
      return stdout.includes(`"${this.#label}" => disabled`)
    } catch {
      return false
    }
  }

  #launchAgent(): string {
    const command = this.#command.map((part) => `    <string>${escape(part)}</string>`)
    return `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
<dict>
  <key>Label</key>
  <string>${escape(this.#label)}</string>
  <key>ProgramArguments</key>
  <array>
${command.join('\n')}
  </array>
  <key>RunAtLoad</key>
  <true/>
</dict>
</plist>
`
  }
}

function escape(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')
}

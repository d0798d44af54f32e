import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { readFile, realpath } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { replaceFile } from '../settings-store/replace-file.ts'
import { app } from './app.ts'
import { dataFolder, launcherPath, quote, writeIfChanged } from './desktop-entry.ts'

const run = promisify(execFile)

const ABLE_PROGRAMS = '[Added Associations]\n'

/** The command line that a link is appended to. */
export interface LinkHandler {
  scheme: string
  appName: string
  executable: string
  args: readonly string[]
  /** What the program has to find in its environment. */
  environment: Readonly<Record<string, string>>
}

/** Has the system open links of a scheme with this program. On macOS the app's own bundle says so. */
export async function registerLinkScheme(handler: LinkHandler): Promise<void> {
  if (process.platform === 'win32') await registerInRegistry(handler)
  else if (process.platform === 'linux') await registerDesktopEntry(handler)
}

async function registerInRegistry({ scheme, executable, args }: LinkHandler): Promise<void> {
  const key = `HKCU\\Software\\Classes\\${scheme}`
  const command = [executable, ...args, '%1'].map((part) => `"${part}"`).join(' ')
  await run('reg', ['add', key, '/f', '/v', 'URL Protocol', '/d', ''])
  await run('reg', ['add', `${key}\\shell\\open\\command`, '/f', '/ve', '/d', command])
}

async function registerDesktopEntry(handler: LinkHandler): Promise<void> {
  // Only its owner may read what the environment holds.
  await writeIfChanged(launcherPath(), launcherScript(handler), 0o700)
  const name = `${handler.scheme}-links.desktop`
  const path = join(dataFolder(), 'applications', name)
  const text = desktopEntry(handler)
  const type = `x-scheme-handler/${handler.scheme}`
  if (text !== (await readFile(path, 'utf8').catch(() => ''))) {
    // The entry comes last: once it is there, later starts take all of this as done.
    await run('xdg-mime', ['default', name, type])
    await writeIfChanged(path, text)
  }
  await listAsAble(name, type)
}

/**
 * A browser can hand its links to the desktop's portal. That has the user choose among all programs, unless one is listed as able to open
 * them; to be the default is not enough.
 */
async function listAsAble(entry: string, type: string): Promise<void> {
  const name = join(app.getPath('appData'), 'mimeapps.list')
  // Some keep their settings elsewhere, behind a link.
  const path = await realpath(name).catch(() => name)
  const list = existsSync(path) ? await readFile(path, 'utf8') : ''
  const line = `${type}=${entry};\n`
  if (list.includes(line)) return
  const withHeading = list.includes(ABLE_PROGRAMS) ? list : `${list}\n${ABLE_PROGRAMS}`
  await replaceFile(path, withHeading.replace(ABLE_PROGRAMS, `$&${line}`))
}

/** Without a desktop environment, `xdg-open` cuts an entry's command at every space, in quotes or not. So a script holds it. */
function launcherScript({ executable, args, environment }: LinkHandler): string {
  const exports = Object.entries(environment).map(([name, value]) => `export ${name}=${shellWord(value)}\n`)
  return `#!/bin/sh\n${exports.join('')}exec ${[executable, ...args].map(shellWord).join(' ')} "$@"\n`
}

function shellWord(text: string): string {
  return `'${text.replaceAll("'", `'\\''`)}'`
}

function desktopEntry({ scheme, appName }: LinkHandler): string {
  return `[Desktop Entry]
Type=Application
Name=${appName}
Icon=${app.icon}
Exec=${quote(launcherPath())} %u
MimeType=x-scheme-handler/${scheme};
NoDisplay=true
Terminal=false
`
}

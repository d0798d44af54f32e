import { execFile } from 'node:child_process'
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { app } from './app.ts'

const run = promisify(execFile)

/** The command line that a link is appended to. */
export interface LinkHandler {
  scheme: string
  appName: string
  executable: string
  args: readonly string[]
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
  const folder = join(process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share'), 'applications')
  const name = `${handler.scheme}-links.desktop`
  const entry = desktopEntry(handler)
  if ((await readFile(join(folder, name), 'utf8').catch(() => '')) === entry) return
  // The entry comes last: once it is there, later starts take all of this as done.
  await run('xdg-mime', ['default', name, `x-scheme-handler/${handler.scheme}`])
  await mkdir(folder, { recursive: true })
  await writeFile(join(folder, name), entry)
}

/** The taskbar also takes the picture of the app's windows from here. */
export function desktopEntry({ scheme, appName, executable, args }: LinkHandler): string {
  return `[Desktop Entry]
Type=Application
Name=${appName}
Icon=${app.icon}
StartupWMClass=${appName}
Exec=${[executable, ...args].map(quote).join(' ')} %u
MimeType=x-scheme-handler/${scheme};
NoDisplay=true
Terminal=false
`
}

/**
 * Quotes an argument for a desktop entry, which undoes one level of backslashes before the command line is read. One that
 * needs no quotes gets none: without a desktop environment, `xdg-open` takes them for a part of the name.
 */
function quote(argument: string): string {
  if (/^[\w/.,:+@-]+$/.test(argument)) return argument
  return `"${argument
    .replace(/[\\"`$]/g, '\\$&')
    .replaceAll('\\', '\\\\')
    .replaceAll('%', '%%')}"`
}

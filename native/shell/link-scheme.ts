import { execFile } from 'node:child_process'
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { app } from './app.ts'
import { dataFolder, quote } from './desktop-entry.ts'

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
  const data = dataFolder()
  const name = `${handler.scheme}-links.desktop`
  const launcher = join(data, handler.scheme, 'open-link')
  const files = [
    { path: launcher, text: launcherScript(handler), mode: 0o755 },
    { path: join(data, 'applications', name), text: desktopEntry(handler, launcher), mode: 0o644 }
  ]
  const written = await Promise.all(files.map(({ path }) => readFile(path, 'utf8').catch(() => '')))
  if (files.every(({ text }, index) => text === written[index])) return
  // The files come last: once they are there, later starts take all of this as done.
  await run('xdg-mime', ['default', name, `x-scheme-handler/${handler.scheme}`])
  for (const { path, text, mode } of files) {
    await mkdir(dirname(path), { recursive: true })
    await writeFile(path, text, { mode })
  }
}

/** Without a desktop environment, `xdg-open` cuts an entry's command at every space, in quotes or not. So a script holds it. */
function launcherScript({ executable, args }: LinkHandler): string {
  const command = [executable, ...args].map((part) => `'${part.replaceAll("'", `'\\''`)}'`)
  return `#!/bin/sh\nexec ${command.join(' ')} "$@"\n`
}

function desktopEntry({ scheme, appName }: LinkHandler, launcher: string): string {
  return `[Desktop Entry]
Type=Application
Name=${appName}
Icon=${app.icon}
Exec=${quote(launcher)} %u
MimeType=x-scheme-handler/${scheme};
NoDisplay=true
Terminal=false
`
}

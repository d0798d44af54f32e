import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { app } from './app.ts'

/** Where a Linux desktop looks for what the user's own programs bring; their entries lie in "applications". */
export function dataFolder(): string {
  return process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share')
}

/** The app's name among those of the files there. */
export function fileName(): string {
  return app.name.toLowerCase().replace(/\W+/g, '-')
}

/** The script by which the app's entries start it. It is there once the app's links are registered. */
export function launcherPath(): string {
  return join(dataFolder(), fileName(), 'start')
}

/** The desktop reads all its entries again when one is written, so that one with this text is left alone. */
export async function writeIfChanged(path: string, text: string, mode = 0o644): Promise<void> {
  if (text === (await readFile(path, 'utf8').catch(() => ''))) return
  await mkdir(dirname(path), { recursive: true })
  await writeFile(path, text, { mode })
}

/**
 * Quotes an argument for a desktop entry, which undoes one level of backslashes before the command line is read. One that
 * needs no quotes gets none: without a desktop environment, `xdg-open` takes them for a part of the name.
 */
export function quote(argument: string): string {
  if (/^[\w/.,:+@-]+$/.test(argument)) return argument
  return `"${argument
    .replace(/[\\"`$]/g, '\\$&')
    .replaceAll('\\', '\\\\')
    .replaceAll('%', '%%')}"`
}

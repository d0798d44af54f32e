import { homedir } from 'node:os'
import { join } from 'node:path'

/** Where a Linux desktop looks for what the user's own programs bring; their entries lie in "applications". */
export function dataFolder(): string {
  return process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share')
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

import { homedir } from 'node:os'
import { messageOf } from '../core/errors/message-of.ts'

/** What went wrong with a recording, without the paths that tell who made it. */
export function redactedExportReason(error: unknown, root: string): string {
  return messageOf(error, String(error)).replaceAll(root, '<recording>').replaceAll(homedir(), '~').slice(0, 600)
}

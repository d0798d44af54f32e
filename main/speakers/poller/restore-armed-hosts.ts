/*
 * Undoes the arming of browsers and logs one outcome for each distinct host key.
 */
import type { MeetingAxModule } from '#native/meeting-ax/meeting-ax-module.ts'
import { armedHostKey, type ArmedHost } from '#shared/speakers/meeting-ax-messages.ts'
import { errorName } from '../../core/errors/error-name.ts'

/** Leaves the browsers as they were found, each once. */
export function restoreArmedHosts(task: { native: MeetingAxModule | undefined; hosts: ArmedHost[]; log: (line: string) => void }): void {
  for (const [key, host] of new Map(task.hosts.map((host) => [armedHostKey(host), host]))) {
    task.log(`[meeting-ax] meet-ax-restore ${key} ${restore(task.native, host)}`)
  }
}

/**
 * Every outcome becomes text for the log, a thrown error included, so one browser that fails does
 * not keep the others from being restored.
 */
function restore(native: MeetingAxModule | undefined, { bundleId, attribute }: ArmedHost): string {
  try {
    const result = native?.restoreAccessibility?.(bundleId, attribute)
    if (!result) return 'unavailable'
    return result.wrote ? 'restored' : result.reason || 'unchanged'
  } catch (error) {
    return `failed: ${errorName(error)}`
  }
}

import { withTimeout } from '../../base/time/with-timeout.ts'

const LIMIT_MS = 1500

/**
 * Whether meetings can be recorded as video here. It switches the feature on in the main process to find out, and takes a
 * failure or a long silence for a no.
 */
export async function resolveMeetingMediaAvailability(isEnabled: boolean, isCurrent: () => boolean): Promise<boolean> {
  return isEnabled && (await withTimeout(askMainProcess(isCurrent), LIMIT_MS).catch(() => false))
}

async function askMainProcess(isCurrent: () => boolean): Promise<boolean> {
  await window.desktopBridge.meetingMediaPoc.setFeatureEnabled(true)
  return isCurrent() && (await window.desktopBridge.meetingMediaPoc.isAvailable())
}

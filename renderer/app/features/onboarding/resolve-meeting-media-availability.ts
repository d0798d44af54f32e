const LIMIT_MS = 1500

/**
 * Whether meetings can be recorded as video here. It switches the feature on in the main process to find out, and takes a
 * failure or a long silence for a no.
 */
export async function resolveMeetingMediaAvailability(isEnabled: boolean, isCurrent: () => boolean): Promise<boolean> {
  if (!isEnabled) return false
  let timer: ReturnType<typeof setTimeout> | undefined
  const tooLate = new Promise<boolean>((resolve) => (timer = setTimeout(() => resolve(false), LIMIT_MS)))
  try {
    return await Promise.race([askMainProcess(isCurrent), tooLate])
  } finally {
    clearTimeout(timer)
  }
}

async function askMainProcess(isCurrent: () => boolean): Promise<boolean> {
  try {
    await window.desktopBridge.meetingMediaPoc.setFeatureEnabled(true)
    return isCurrent() && (await window.desktopBridge.meetingMediaPoc.isAvailable())
  } catch {
    return false
  }
}

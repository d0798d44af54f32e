let meetingAppExe: string | undefined

/** Remembers which of the apps that capture sound now is a program that the loopback helper can follow. */
export function noteWindowsCaptureApps(identities: readonly string[]): void {
  for (const identity of identities) {
    const exe = followProcessForIdentity(identity)
    if (!exe) continue
    meetingAppExe = exe
    return
  }
}

/** Tells the loopback helper whose sound matters, so that it listens where the meeting app plays. */
export function wasapiFollowArgs(): string[] {
  return meetingAppExe ? ['--follow-process', meetingAppExe] : []
}

/** The program behind an identity, which is a program's file name or the family name of a packaged app. */
function followProcessForIdentity(identity: string): string | undefined {
  const name = identity.toLowerCase()
  if (name.endsWith('.exe')) return name
  return name.startsWith('msteams_') ? 'ms-teams.exe' : undefined
}

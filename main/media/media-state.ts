import { logger } from '../core/log/logger.ts'

export const log = logger.child({ service: 'MeetingMediaPoc' })

export const UNAVAILABLE = 'meeting media capture unavailable'

export const mediaState = {
  /** The main window's page switches meeting video on, anew after each of its loads and after each sign-in. */
  featureEnabled: false,
  /** Counts the sign-ins and sign-outs. What began before one of them is not shown after it. */
  identityEpoch: 0,
  /** Where the user wants new recordings, for this run of the app. */
  outputDirectory: undefined as string | undefined
}

export function requireFeature(): void {
  if (!mediaState.featureEnabled) throw new Error(UNAVAILABLE)
}

import { isSettingsPath } from '../../features/settings/last-non-settings-path.ts'

/** What the frame has to know of the page that is open. */
export interface FramePlace {
  path: string
  isOnboarding: boolean
  isSettings: boolean
  /** A meeting's page, or its preparation. */
  isMeeting: boolean
  isFullPageChat: boolean
}

export function framePlaceOf(path: string): FramePlace {
  return {
    path,
    isOnboarding: path === '/onboarding',
    isSettings: isSettingsPath(path),
    isMeeting: path.startsWith('/meetings/'),
    isFullPageChat: path === '/conversations'
  }
}

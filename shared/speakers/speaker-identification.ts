/** The meeting apps whose windows show who is speaking. */
export type MeetingApp = 'zoom' | 'teams' | 'meet'

/** Who tells the app who is speaking. */
export type SpeakerSource = 'zoom' | 'teams' | 'meet-ax' | 'meet-extension'

/** Which sources of speakers' names are on, as the main window's feature flags say. */
export interface SpeakerIdentificationConfig {
  enabled: boolean
  zoom: boolean
  teams: boolean
  /** Google Meet through the browser extension. */
  meet: boolean
  /** Google Meet through the browser's window. */
  meetAx: boolean
  selfDisplayName?: string
  /** Changes to how Meet's page is read; checked where it is used. */
  meetAxConfig?: unknown
}

export interface SpeakerIdentificationStatus {
  accessibility: 'unsupported' | 'granted' | 'not-granted'
  extensionConnected: boolean
  bridgeAvailable: boolean
  /** An offer to install the browser extension, made after a call that could not be read. */
  extensionSuggestion: { meetingId: string; browser: string; bannerDismissed: boolean } | null
}

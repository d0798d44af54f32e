/** What the tray menu knows of the calendar and of the main window's page. */
export interface MenuBarSnapshot {
  events: MenuBarCalendarEvent[]
  canStartTranscription: boolean
}

/** Times are ISO 8601 texts. */
export interface MenuBarCalendarEvent {
  id: string
  title: string
  startsAt: string
  endsAt: string | null
  isAllDay: boolean
  /** Null while the backend has no meeting for the event. */
  meetingId: string | null
  location: string | null
  hasVideoLink: boolean
}

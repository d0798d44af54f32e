import { browserLabel } from '#shared/meetings/detected-browsers.ts'
import { normalizeBundleId } from '../../meetings/apps/macos-meeting-apps.ts'
import type { DetectedMeetingApp } from '../../meetings/calendar/likely-meeting.ts'

/** How a call that was noticed is shown. */
export interface MeetingPresentation {
  title: string
  /** The name of the app that holds the call. */
  provider: string
  app: DetectedMeetingApp
}

const AD_HOC_APPS: ReadonlyMap<string, Omit<MeetingPresentation, 'app'>> = new Map([
  ['com.tinyspeck.slackmacgap', { title: 'Huddle detected', provider: 'Slack' }],
  ['com.apple.FaceTime', { title: 'Call detected', provider: 'FaceTime' }],
  ['com.hnc.Discord', { title: 'Call detected', provider: 'Discord' }],
  ['net.whatsapp.WhatsApp', { title: 'Call detected', provider: 'WhatsApp' }]
])

export function presentationFor(bundleId: string): MeetingPresentation {
  const appId = normalizeBundleId(bundleId)
  const adHoc = AD_HOC_APPS.get(appId)
  if (adHoc) return { ...adHoc, app: { kind: 'ad_hoc' } }
  return { title: 'Meeting detected', ...meetingAppFor(appId) }
}

function meetingAppFor(appId: string): Omit<MeetingPresentation, 'title'> {
  if (appId.startsWith('us.zoom.')) return { provider: 'Zoom', app: { kind: 'provider', provider: 'zoom' } }
  if (appId.startsWith('com.microsoft.teams')) return { provider: 'Microsoft Teams', app: { kind: 'provider', provider: 'teams' } }
  if (appId.includes('webex')) return { provider: 'Webex', app: { kind: 'provider', provider: 'webex' } }
  if (appId.includes('lark')) return { provider: 'Lark', app: { kind: 'unknown' } }
  const browser = browserLabel(appId)
  return browser ? { provider: browser, app: { kind: 'browser' } } : { provider: 'Meeting app', app: { kind: 'unknown' } }
}

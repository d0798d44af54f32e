/*
 * Translates the bundle id of a process into what speaker identification needs to know: which
 * meeting app it is, or which browser that can run the extension. Ids are normalized before either
 * lookup, and an unknown one gives undefined. The meeting app in turn selects the speaker source
 * and the switch in the configuration.
 */
import type { MeetingApp, SpeakerIdentificationConfig, SpeakerSource } from '#shared/speakers/speaker-identification.ts'
import { normalizeBundleId } from '../meetings/apps/macos-meeting-apps.ts'

export const BUNDLE_IDS = { zoom: 'us.zoom.xos', teams: 'com.microsoft.teams2' }

const MEETING_APP_BY_BUNDLE_ID = new Map<string, MeetingApp>([
  [BUNDLE_IDS.zoom, 'zoom'],
  [BUNDLE_IDS.teams, 'teams']
])

/** The browsers in which the extension runs. */
const EXTENSION_BROWSER_NAMES = new Map([
  ['com.google.Chrome', 'Chrome'],
  ['com.google.Chrome.beta', 'Chrome Beta'],
  ['com.google.Chrome.dev', 'Chrome Dev'],
  ['com.google.Chrome.canary', 'Chrome Canary'],
  ['com.microsoft.edgemac', 'Edge'],
  ['com.microsoft.edgemac.Beta', 'Edge Beta'],
  ['com.brave.Browser', 'Brave'],
  ['company.thebrowser.Browser', 'Arc'],
  ['com.vivaldi.Vivaldi', 'Vivaldi'],
  ['com.operasoftware.Opera', 'Opera']
])

/** The app whose window can be read when this process holds the microphone. */
export function meetingAppForBundleId(bundleId: string, meetHosts: readonly string[]): MeetingApp | undefined {
  const appId = normalizeBundleId(bundleId)
  // The fixed table wins over `meetHosts`, so an id found in both is Zoom or Teams and not Meet.
  return MEETING_APP_BY_BUNDLE_ID.get(appId) ?? (meetHosts.includes(appId) ? 'meet' : undefined)
}

export function extensionBrowserName(bundleId: string): string | undefined {
  return EXTENSION_BROWSER_NAMES.get(normalizeBundleId(bundleId))
}

export function speakerSourceForApp(app: MeetingApp): SpeakerSource {
  // 'zoom' and 'teams' serve as their own source names; only 'meet' is renamed.
  return app === 'meet' ? 'meet-ax' : app
}

export function appEnabled(config: SpeakerIdentificationConfig, app: MeetingApp): boolean {
  return config[app === 'meet' ? 'meetAx' : app]
}

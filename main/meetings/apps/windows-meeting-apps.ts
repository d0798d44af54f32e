interface WindowsMeetingApp {
  /** The service, or "browser", in which any service can run. */
  provider: string
  /** The id by which the rest of the app knows it: its macOS one, if it has one. */
  bundleId: string
}

const zoom = { provider: 'zoom', bundleId: 'us.zoom.xos' }
const teams = { provider: 'msteams', bundleId: 'com.microsoft.teams2' }
const webex = { provider: 'webex', bundleId: 'com.cisco.webexmeetingsapp' }
const browser = (bundleId: string): WindowsMeetingApp => ({ provider: 'browser', bundleId })

/** By the name of the program, in lower case. */
const WINDOWS_MEETING_PROCESSES: ReadonlyMap<string, WindowsMeetingApp> = new Map([
  ['zoom.exe', zoom],
  ['zoomhybridconf.exe', zoom],
  ['ms-teams.exe', teams],
  // Teams in a virtual desktop.
  ['msteamsvdi.exe', teams],
  ['teams.exe', { provider: 'msteams', bundleId: 'com.microsoft.teams' }],
  ['webex.exe', webex],
  ['webexmta.exe', webex],
  ['ciscocollabhost.exe', webex],
  ['wemeetapp.exe', { provider: 'tencentmeeting', bundleId: 'com.tencent.tencentmeeting' }],
  ['gotomeeting.exe', { provider: 'gotomeeting', bundleId: 'gotomeeting' }],
  ['bluejeans.exe', { provider: 'bluejeans', bundleId: 'bluejeans' }],
  ['chime.exe', { provider: 'chime', bundleId: 'chime' }],
  ['ringcentral.exe', { provider: 'ringcentral', bundleId: 'ringcentral' }],
  ['aircall.exe', { provider: 'aircall', bundleId: 'io.aircall.phone' }],
  ['slack.exe', { provider: 'slack', bundleId: 'com.tinyspeck.slackmacgap' }],
  ['dialpad.exe', { provider: 'dialpad', bundleId: 'com.electron.dialpad' }]
])

const WINDOWS_MEETING_BROWSERS: ReadonlyMap<string, WindowsMeetingApp> = new Map([
  ['chrome.exe', browser('com.google.Chrome')],
  ['msedge.exe', browser('com.microsoft.edgemac')],
  ['firefox.exe', browser('org.mozilla.firefox')],
  ['brave.exe', browser('com.brave.Browser')],
  ['opera.exe', browser('com.operasoftware.Opera')],
  ['vivaldi.exe', browser('com.vivaldi.Vivaldi')],
  ['arc.exe', browser('company.thebrowser.Browser')],
  ['zen.exe', browser('app.zen-browser.zen')],
  ['comet.exe', browser('ai.perplexity.comet')]
])

/** By the first part of the family name, in lower case. */
const WINDOWS_MEETING_PACKAGES: ReadonlyMap<string, WindowsMeetingApp> = new Map([
  ['msteams', teams],
  ['microsoftteams', teams]
])

/** Recognises a meeting app or a browser by the identity under which it captures. */
export function matchCaptureApp(identity: string): WindowsMeetingApp | undefined {
  const name = identity.toLowerCase()
  return WINDOWS_MEETING_PROCESSES.get(name) ?? WINDOWS_MEETING_BROWSERS.get(name) ?? WINDOWS_MEETING_PACKAGES.get(name.replace(/_.*/, ''))
}

/** Processes that hold the microphone for an app, by the app that they work for. */
const HELPER_BUNDLE_PARENTS: ReadonlyMap<string, string> = new Map([
  ['us.zoom.ZoomHybridConf', 'us.zoom.xos'],
  ['us.zoom.ZoomPhone', 'us.zoom.xos'],
  ['com.apple.avconferenced', 'com.apple.FaceTime'],
  ['com.microsoft.teams2.modulehost', 'com.microsoft.teams2'],
  ['Cisco-Systems.Spark', 'com.cisco.webexmeetingsapp'],
  ['com.apple.Safari.GPU', 'com.apple.Safari'],
  ['com.apple.WebKit.GPU', 'com.apple.Safari']
])

/** Apps in which people talk without an appointment, and send voice messages. */
const CHAT_BUNDLE_IDS = ['com.tinyspeck.slackmacgap', 'com.apple.FaceTime', 'com.hnc.Discord', 'net.whatsapp.WhatsApp']

const DEDICATED_MEETING_BUNDLE_IDS = [
  'us.zoom.xos',
  'com.microsoft.teams2',
  // The classic Teams.
  'com.microsoft.teams',
  'com.cisco.webexmeetingsapp',
  'com.tencent.tencentmeeting',
  'com.larksuite.larkApp',
  'com.gather.Gather',
  'com.electron.dialpad',
  'com.electron.uberconference',
  'io.aircall.phone',
  ...CHAT_BUNDLE_IDS
]

const BROWSER_BUNDLE_ID_LIST = [
  'com.google.Chrome',
  'com.google.Chrome.beta',
  'com.google.Chrome.canary',
  'com.google.Chrome.dev',
  'com.apple.Safari',
  'com.apple.SafariTechnologyPreview',
  'com.brave.Browser',
  'com.microsoft.edgemac',
  'com.microsoft.edgemac.Beta',
  'org.mozilla.firefox',
  'org.mozilla.firefoxdeveloperedition',
  'com.operasoftware.Opera',
  'com.vivaldi.Vivaldi',
  'app.zen-browser.zen',
  'ai.perplexity.comet',
  'com.openai.atlas',
  'company.thebrowser.Browser'
]

const BROWSER_BUNDLE_IDS: ReadonlySet<string> = new Set(BROWSER_BUNDLE_ID_LIST)

/** A browser counts too, since calls run in its tabs. */
const MEETING_BUNDLE_IDS: ReadonlySet<string> = new Set([...DEDICATED_MEETING_BUNDLE_IDS, ...BROWSER_BUNDLE_ID_LIST])

/** The app behind a process: helpers carry ids of their own, most of them the app's with an ending such as ".helper.Renderer". */
export function normalizeBundleId(bundleId: string): string {
  const appId = HELPER_BUNDLE_PARENTS.get(bundleId) ?? bundleId.replace(/\.helper(\..+)?$/, '')
  // Arc's helpers write the app's id in lower case.
  return appId === 'company.thebrowser.browser' ? 'company.thebrowser.Browser' : appId
}

export function isMeetingBundleId(bundleId: string): boolean {
  return MEETING_BUNDLE_IDS.has(normalizeBundleId(bundleId))
}

export function isBrowserBundleId(bundleId: string): boolean {
  return BROWSER_BUNDLE_IDS.has(normalizeBundleId(bundleId))
}

export function isChatBundleId(bundleId: string): boolean {
  return CHAT_BUNDLE_IDS.includes(normalizeBundleId(bundleId))
}

export function isHelperBundleId(bundleId: string): boolean {
  return normalizeBundleId(bundleId) !== bundleId
}

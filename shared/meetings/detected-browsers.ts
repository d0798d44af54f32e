/** How the browsers are called in which a call can be noticed, by what their bundle ids begin with. The first one counts. */
const DETECTED_BROWSERS = [
  { prefix: 'com.google.Chrome', label: 'Google Chrome' },
  { prefix: 'com.apple.Safari', label: 'Safari' },
  { prefix: 'com.microsoft.edgemac', label: 'Microsoft Edge' },
  { prefix: 'org.mozilla.firefox', label: 'Firefox' },
  { prefix: 'com.brave.Browser', label: 'Brave' },
  { prefix: 'company.thebrowser.Browser', label: 'Arc' },
  { prefix: 'com.operasoftware.Opera', label: 'Opera' },
  { prefix: 'com.vivaldi.Vivaldi', label: 'Vivaldi' }
]

export function browserLabel(bundleId: string): string | undefined {
  return DETECTED_BROWSERS.find(({ prefix }) => bundleId.startsWith(prefix))?.label
}

/** How the browsers are called in which a call can be noticed, by what their bundle ids begin with. The first one counts. */
const DETECTED_BROWSERS: { prefix: string; label: string; icon?: 'chrome' | 'safari' }[] = [
  { prefix: 'com.google.Chrome', label: 'Google Chrome', icon: 'chrome' },
  { prefix: 'com.apple.Safari', label: 'Safari', icon: 'safari' },
  { prefix: 'com.microsoft.edgemac', label: 'Microsoft Edge' },
  { prefix: 'org.mozilla.firefox', label: 'Firefox' },
  { prefix: 'com.brave.Browser', label: 'Brave' },
  { prefix: 'company.thebrowser.Browser', label: 'Arc' },
  { prefix: 'com.operasoftware.Opera', label: 'Opera' },
  { prefix: 'com.vivaldi.Vivaldi', label: 'Vivaldi' }
]

/** Which icon a browser of this name has; none for a program that is no browser. */
export function resolveDetectedBrowser(appLabel: string | undefined): 'chrome' | 'safari' | 'other' | undefined {
  const browser = DETECTED_BROWSERS.find(({ label }) => label === appLabel)
  return browser && (browser.icon ?? 'other')
}

export function browserLabel(bundleId: string): string | undefined {
  return DETECTED_BROWSERS.find(({ prefix }) => bundleId.startsWith(prefix))?.label
}

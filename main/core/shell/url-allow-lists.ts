import { buildSettings } from '../build-settings.ts'

const ALLOWED_PROTOCOLS = ['https:', 'mailto:', 'x-apple.systempreferences:', 'ms-settings:']

/** Where the app's links lead: meetings, calendars, people, and the web app. Their subdomains count too. */
const ALLOWED_EXTERNAL_DOMAINS = [
  'zoom.us',
  'meet.google.com',
  'calendar.google.com',
  'teams.microsoft.com',
  'teams.live.com',
  'outlook.office.com',
  'outlook.office365.com',
  'outlook.live.com',
  'kiroa.com',
  'app.kiroa.com',
  'app.kiroa.dev',
  'linkedin.com',
  'webex.com',
  'gotomeeting.com',
  'goto.com',
  'bluejeans.com',
  'whereby.com',
  'around.co',
  'chime.aws'
]

/** Google's main host shows far more than calendars. */
const GOOGLE_HOST = 'www.google.com'

const webApp = URL.canParse(buildSettings.webappUrl) ? new URL(buildSettings.webappUrl) : undefined
if (webApp) ALLOWED_EXTERNAL_DOMAINS.push(webApp.hostname)

/** The web app's host, with its port if it has one. */
export const ALLOWED_API_HOST = webApp?.host

/** Whether an address lies on the web app's own origin, behind which the backend is too. */
export function isOnWebApp(url: URL): boolean {
  return url.protocol === webApp?.protocol && url.host === webApp.host
}

/** Whether the system may open this address with whatever program it has for it. */
export function isExternalUrlAllowed(address: string): boolean {
  if (!URL.canParse(address)) return false
  const url = new URL(address)
  // A development backend has no certificate.
  if (isOnWebApp(url)) return true
  if (!ALLOWED_PROTOCOLS.includes(url.protocol)) return false
  if (url.protocol !== 'https:') return true
  if (url.hostname === GOOGLE_HOST) return url.pathname.startsWith('/calendar/')
  return ALLOWED_EXTERNAL_DOMAINS.some((domain) => url.hostname === domain || url.hostname.endsWith(`.${domain}`))
}

/** Whether a URL's host is this computer, so that what is sent to it unencrypted passes no network. */
export function isThisComputer(hostname: string): boolean {
  return ['localhost', '127.0.0.1', '[::1]'].includes(hostname)
}

/** Whether this is a plain web address, which the user's browser may open. */
export function isBrowserUrlAllowed(address: string): boolean {
  return URL.canParse(address) && ['http:', 'https:'].includes(new URL(address).protocol) && !hasCredentials(address)
}

/** Whether an address carries a user name or a password. A page may open none of these: they can pretend to lead elsewhere. */
export function hasCredentials(address: string): boolean {
  if (!URL.canParse(address)) return false
  const { username, password } = new URL(address)
  return username !== '' || password !== ''
}

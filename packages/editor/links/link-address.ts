import { test as isAddress } from 'linkifyjs'

const ALLOWED_LINK_SCHEMES = ['http', 'https', 'ftp', 'ftps', 'mailto', 'tel', 'callto', 'sms', 'cid', 'xmpp']

const SCHEME = /^([a-z][a-z0-9+.-]*):/i
// oxlint-disable-next-line no-control-regex -- Browsers skip these within a scheme, so "java\nscript:" would run.
const INVISIBLE_CHARACTERS = /[\u0000-\u0020\u00A0\u1680\u180E\u2000-\u2029\u205F\u3000]/g

/** Whether an address has one of the allowed schemes, or none. */
export function isSafeUri(uri: string | undefined): boolean {
  const scheme = uri?.replace(INVISIBLE_CHARACTERS, '').match(SCHEME)?.[1]
  return scheme === undefined || ALLOWED_LINK_SCHEMES.includes(scheme.toLowerCase())
}

/** The absolute form of an address, or "#" for one that is refused. */
export function sanitizeUrl(url: string, base: string): string {
  if (!URL.canParse(url, base)) return '#'
  const { href } = new URL(url, base)
  return isSafeUri(href) ? href : '#'
}

/** Completes what people type without a scheme: the address of a page or of a person. */
export function withDefaultScheme(text: string): string {
  if (SCHEME.test(text)) return text
  return isAddress(text, 'email') ? `mailto:${text}` : `https://${text}`
}

/** Asks for a new window, which the app turns into the user's browser. Answers false for an address that is refused. */
export function openAddress(url: string): boolean {
  const address = sanitizeUrl(url, location.href)
  if (address !== '#') window.open(address, '_blank', 'noopener,noreferrer')
  return address !== '#'
}

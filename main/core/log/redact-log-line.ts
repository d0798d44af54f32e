import { homedir } from 'node:os'
import { isConferencingHost } from '#packages/conferencing/index.ts'

const HOME_DIR = homedir()

/** A URL in running text, from the end of its scheme: host part, path, and the query or fragment that may follow. */
const URL_PATTERN = /(?<=[a-z0-9+.-]):\/\/([^/?#\s"'<>]*)([^?#\s"'<>]*)(?:([?#])[^\s"'<>]*)?/gi

/** Names of values that are secret wherever they stand in a JSON object. */
const SECRET_KEYS = 'access_?token|refresh_?token|id_?token|token|password|secret|api_?key|authorization|cookie'
const SECRET_KEY = new RegExp(`^(?:${SECRET_KEYS})$`, 'i')

/** Applied one after the other; each sees what the ones before it have left. */
const REDACTIONS: ((text: string) => string)[] = [
  (text) => (HOME_DIR.length > 1 ? text.replaceAll(HOME_DIR, '~') : text),
  redactUrls,
  replacing(/\bBearer\s+[\w.~+/-]+=*/gi, 'Bearer [redacted]'),
  redactTokens,
  replacing(
    /([?&#](?:access_token|refresh_token|id_token|token|code|state|password|secret|api_key|api-key|apikey|dd-api-key|sig|signature)=)[^&#\s"']+/gi,
    '$1[redacted]'
  ),
  replacing(new RegExp(`("(?:${SECRET_KEYS})"\\s*:\\s*")[^"]*"`, 'gi'), '$1[redacted]"'),
  redactEmails,
  replacing(/(?<![\w+])\+[1-9]\d{0,2}[\s.-]?\(?\d{2,4}\)?[\s.-]?\d{3,4}[\s.-]?\d{3,4}\b/g, '[phone]')
]

/** Takes out of a text what must not reach a log: secrets, meeting links, and who and where the user is. */
export function redactLogLine(text: string): string {
  return REDACTIONS.reduce((redacted, redact) => redact(redacted), text)
}

/**
 * The JSON text of a value with every text in it redacted, or undefined when it has none. Redacting comes before the
 * texts are escaped: behind an escaped line break or quote a secret is no longer recognised.
 */
export function toRedactedJson(value: unknown): string | undefined {
  try {
    return JSON.stringify(value, (key, part: unknown) => {
      if (typeof part !== 'string') return part
      return SECRET_KEY.test(key) ? '[redacted]' : redactLogLine(part)
    })
  } catch {
    return undefined
  }
}

function replacing(pattern: RegExp, replacement: string): (text: string) => string {
  return (text) => text.replace(pattern, replacement)
}

function redactUrls(text: string): string {
  if (!text.includes('://')) return text
  return text.replace(URL_PATTERN, (_url, authority: string, path: string, mark: string | undefined) => {
    const host = authority.slice(authority.lastIndexOf('@') + 1)
    const site = '://' + (host === authority ? '' : '[redacted]@') + host
    if (isConferencingHost(host)) return `${site}/[redacted]`
    return site + path + (mark ? `${mark}[redacted]` : '')
  })
}

/** A beginning that turns out to be no token is taken whole, so that it is not gone through again from each of its dashes. */
function redactTokens(text: string): string {
  return text.replace(/\beyJ[\w-]{8,}(\.[\w-]{8,}\.[\w-]+)?/g, (run, rest: string | undefined) => (rest ? '[jwt]' : run))
}

/** Each run of address characters is looked at once, with the domain that may follow, so long texts cost no more than their length. */
function redactEmails(text: string): string {
  if (!text.includes('@')) return text
  return text.replace(/[\w.%+-]+(@[a-z0-9.-]+\.[a-z]{2,})?/gi, (run, domain: string | undefined) => (domain ? '[email]' : run))
}

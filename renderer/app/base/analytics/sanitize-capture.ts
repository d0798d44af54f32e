import type { CaptureResult, Properties } from 'posthog-js'

const URL_KEYS = ['$current_url', '$url', '$referrer', '$referring_domain', '$pathname']
const URL_KEY_PARTS = ['initial_current_url', 'initial_referrer', 'session_entry_url', 'external_click_url', 'web_vitals_url']

/**
 * Cleans what the analytics client is about to send. Addresses keep only their origin, and every title goes: titles of meetings,
 * notes and pages are the customers' own.
 */
export function sanitizeSdkCapture(capture: CaptureResult | null): CaptureResult | null {
  if (!capture) return null
  const { properties, $set, $set_once } = capture
  return {
    ...capture,
    properties: sanitizeProperties(properties),
    ...($set && { $set: sanitizeProperties($set) }),
    ...($set_once && { $set_once: sanitizeProperties($set_once) })
  }
}

export function sanitizeProperties(properties: Properties): Properties {
  return Object.fromEntries(Object.entries(properties).map(([key, value]) => [key, sanitizeProperty(key, value)]))
}

export function sanitizeProperty(key: string, value: unknown): unknown {
  if (typeof value === 'string') {
    const lowerKey = key.toLowerCase()
    if (URL_KEYS.includes(key) || URL_KEY_PARTS.some((part) => lowerKey.includes(part))) return safeUrlOrigin(value)
    return lowerKey.includes('title') ? '[redacted]' : value
  }
  if (Array.isArray(value)) return value.map((element) => sanitizeProperty(key, element))
  return typeof value === 'object' && value !== null ? sanitizeProperties(value) : value
}

/** The part of an address that names nobody's record; nothing when the text is no address. */
export function safeUrlOrigin(text: string): string {
  if (!URL.canParse(text)) return ''
  const { origin, protocol, host } = new URL(text)
  return origin === 'null' ? `${protocol}//${host}` : origin
}

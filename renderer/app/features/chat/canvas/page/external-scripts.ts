/** What the canvas does with a script from outside: it has its own stylesheet and chart library, and blocks all else. */
type ScriptDisposition = 'tailwind-precompiled' | 'chart-runtime' | 'unsupported'

const TAILWIND_SCRIPT_HOST = 'cdn.tailwindcss.com'
const PROVIDED_CHART_MAJOR = 4

const START_TAG = /<script\b((?:[^<>"']|"[^"]*"|'[^']*')*?)\/?>/gi
const SCRIPT_ELEMENT = new RegExp(String.raw`${START_TAG.source}(?:(?<=/>)|[\s\S]*?</script\s*>)`, 'gi')
const TO_LAST_END_TAG = /^[\s\S]*<\/script\s*>/i

const SRC_LIKE_ATTR = /(?:^|[\s/])(?:xlink:href|href|src)\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'>]*))/gi

/** The character references that could hide an address. */
const NAMED_ENTITIES: ReadonlyMap<string, string> = new Map(
  Object.entries({ tab: '\t', newline: '\n', colon: ':', sol: '/', amp: '&', quot: '"', apos: "'", lt: '<', gt: '>' })
)

/** Every address among an element's attributes, as it is written. */
function srcLikeAttributeValues(attributes: string): string[] {
  return [...attributes.matchAll(SRC_LIKE_ATTR)].map(([, doubleQuoted, singleQuoted, bare]) => doubleQuoted ?? singleQuoted ?? bare ?? '')
}

/** Whether a decoded address names a host or a scheme. */
function isExternalSrc(value: string): boolean {
  return /^(?:\/\/|[a-z][a-z\d+.-]*:)/i.test(value)
}

function parseUrl(value: string): URL | undefined {
  const absolute = value.startsWith('//') ? `https:${value}` : value
  return URL.canParse(absolute) ? new URL(absolute) : undefined
}

function classify(url: URL): ScriptDisposition {
  if (url.hostname === TAILWIND_SCRIPT_HOST) return 'tailwind-precompiled'
  const chart = matchChartJs(url)
  return chart && (chart.major ?? PROVIDED_CHART_MAJOR) === PROVIDED_CHART_MAJOR ? 'chart-runtime' : 'unsupported'
}

function matchChartJs({ pathname }: URL): { major: number | undefined } | undefined {
  const match = /(?:^|\/)chart\.js(?:@([^/]+))?(?:\/|$)/i.exec(pathname)
  if (!match) return undefined
  const digits = /\d+/.exec(match[1] ?? '')
  return { major: digits ? Number(digits[0]) : undefined }
}

export interface RemovedScript {
  url: string
  host: string
  disposition: ScriptDisposition
}

/** Takes out the scripts that would be loaded from outside, and tells which they were. */
export function rewriteArtifactExternalScripts(page: string): { html: string; removed: RemovedScript[] } {
  const removed: RemovedScript[] = []
  const takeOut = (element: string, attributes: string) => {
    const external = srcLikeAttributeValues(attributes).map(decodeAttributeValue).filter(isExternalSrc)
    for (const value of external) {
      const url = parseUrl(value)
      removed.push({ url: url?.href ?? value, host: url?.hostname ?? '', disposition: url ? classify(url) : 'unsupported' })
    }
    return external.length > 0 ? '' : element
  }
  // Past the last end tag a script is its start tag alone. To search the rest of the page for each would take minutes.
  const closed = TO_LAST_END_TAG.exec(page)?.[0] ?? ''
  return { html: closed.replace(SCRIPT_ELEMENT, takeOut) + page.slice(closed.length).replace(START_TAG, takeOut), removed }
}

/** An address as the browser would read it. */
function decodeAttributeValue(value: string): string {
  return value
    .replace(/&(?:#x([\da-f]+)|#(\d+)|([a-z][a-z\d]*));?/gi, (reference, hex?: string, decimal?: string, name?: string) => {
      if (name) return NAMED_ENTITIES.get(name.toLowerCase()) ?? reference
      const codePoint = hex ? parseInt(hex, 16) : Number(decimal)
      return codePoint <= 0x10ffff ? String.fromCodePoint(codePoint) : reference
    })
    .replace(/[\t\n\r]/g, '')
    .replace(/^[^!-\uffff]+|(?<=[!-\uffff])[^!-\uffff]+$/g, '')
}

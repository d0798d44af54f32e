/*
 * Picks the one Meet page to read from a snapshot of all browser windows. Windows are first
 * filtered by kind, title and address into candidates; these are then ranked by group, and within
 * the best group the page read before is kept. When nothing can be read, the answer says whether a
 * Meet window was there but hidden.
 */
import type { AxNode, BrowserHost, WebAreaSnapshot } from '#native/meeting-ax/meeting-ax-module.ts'
import { CONFERENCING_HOSTS } from '#packages/conferencing/index.ts'
import type { MeetAxSelectors } from '#shared/speakers/meet-tiles.ts'
import type { MeetPage } from '#shared/speakers/meeting-ax-messages.ts'
import { collectTiles } from './meet-roster.ts'

export const MEET_HOST = CONFERENCING_HOSTS.gmeet[0]
/**
 * Written in lower case, so the title must be lowered first. "Meet - abc - Google Chrome – Dana"
 * becomes "meet - abc", as all that follows the browser's name goes too.
 */
const BROWSER_NAME_SUFFIX = /\s[-–]\s(google chrome|chromium)\b.*$/s
const PICTURE_IN_PICTURE_URL = 'about:blank'
/**
 * Stands in for a page that came without a tree: it can still be chosen, but holds no tiles.
 */
const UNREAD_ROOT: AxNode = { role: 'AXWebArea', children: [] }

export interface MeetRootKey {
  bundleId: string
  pid: number
  windowTitle: string
  url: string | null
}

interface MeetRoot {
  kind: 'root'
  root: AxNode
  host: BrowserHost
  key: MeetRootKey
  page: MeetPage
}

export function isMeetWindowTitle(title = ''): boolean {
  const pageTitle = title.trim().toLowerCase().replace(BROWSER_NAME_SUFFIX, '').trim()
  return /^meet [-–] |(^| [-–] )(google )?meet$/.test(pageTitle)
}

export function isMeetCallUrl(address = ''): boolean {
  if (!URL.canParse(address)) return false
  const { protocol, host, pathname } = new URL(address)
  // Slashes at the end are cut first, so "/landing/" is refused like "/landing".
  return protocol === 'https:' && host === MEET_HOST && pathname.replace(/\/+$/, '') !== '/landing'
}

/** The one page to read among all that the browsers show. Of equals it is the one that was read before. */
export function pickMeetRoot(
  { hosts }: WebAreaSnapshot,
  previous: MeetRootKey | undefined,
  selectors: MeetAxSelectors
): MeetRoot | { kind: 'blind'; reason: 'window-not-visible' | 'no-meet-root' } {
  const candidates: MeetRoot[] = []
  let isHidden = false
  for (const host of hosts) {
    for (const { subrole, title = '', onScreen, webAreas } of host.windows) {
      if (subrole !== 'AXStandardWindow') continue
      const hasMeetTitle = isMeetWindowTitle(title)
      // A real address decides alone. A page with no address, or a blank one, tells nothing about
      // itself, so its window's title decides.
      const pages = webAreas.filter(({ url }) => (url && url !== PICTURE_IN_PICTURE_URL ? isMeetCallUrl(url) : hasMeetTitle))
      if (!onScreen) isHidden ||= pages.length > 0 || (webAreas.length === 0 && hasMeetTitle)
      for (const { url = null, tree = UNREAD_ROOT } of onScreen ? pages : []) {
        const key = { bundleId: host.bundleId, pid: host.pid, windowTitle: title, url }
        candidates.push({ kind: 'root', root: tree, host, key, page: url === PICTURE_IN_PICTURE_URL ? 'picture-in-picture' : 'call' })
      }
    }
  }
  // While the small window is open, the call's tiles are there and not in its tab.
  const smallWindows = candidates.filter(({ page, root }) => page === 'picture-in-picture' && collectTiles(root, selectors).length > 0)
  // The last group matters only for small windows without tiles, which are better than no page at
  // all.
  const best = [smallWindows, candidates.filter(({ page }) => page === 'call'), candidates].find((group) => group.length > 0)
  if (!best) return { kind: 'blind', reason: isHidden ? 'window-not-visible' : 'no-meet-root' }
  // The earlier page is looked for in the best group only, so it can't hold back a small window
  // that has just opened with tiles.
  return best.find(({ key }) => previous && sameRoot(key, previous)) ?? best[0]!
}

/**
 * The title counts too: the same address under a new title is another page.
 */
function sameRoot(one: MeetRootKey, other: MeetRootKey): boolean {
  return one.bundleId === other.bundleId && one.pid === other.pid && one.windowTitle === other.windowTitle && one.url === other.url
}

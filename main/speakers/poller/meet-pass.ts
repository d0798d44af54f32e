/*
 * Reads a Meet call from a browser's accessibility tree in two steps: a listing of windows without
 * their web areas, then a deeper snapshot limited to the browsers and titles that may be Meet.
 * Between the two, those browsers are armed. The self latch, the set of announced browsers and the
 * last chosen root live as long as the pass, so one pass has to serve the whole run of looks.
 */
import type { BrowserHost, MeetingAxModule, WebAreaOptions } from '#native/meeting-ax/meeting-ax-module.ts'
import type { MeetAxConfig } from '#shared/speakers/meet-ax-config.ts'
import { MeetSelfLatch } from '#shared/speakers/meet-tiles.ts'
import type { MeetingAxWorkerMessage } from '#shared/speakers/meeting-ax-messages.ts'
import { isMeetWindowTitle, MEET_HOST, pickMeetRoot, type MeetRootKey } from '../rosters/meet-root.ts'
import { parseMeetAxRoster } from '../rosters/meet-roster.ts'
import type { Pass, PassTools } from './pass.ts'

const MEET_ARM_ATTRIBUTE = 'AXEnhancedUserInterface'
const MEET_WEB_AREA_OPTIONS: WebAreaOptions = {
  urlHost: MEET_HOST,
  maxSearchDepth: 60,
  maxSearchNodes: 3000,
  maxDepth: 60,
  maxNodes: 12_000,
  maxChildrenPerElement: 250,
  perWebAreaBudgetMs: 600,
  timeBudgetMs: 1200,
  readDomClasses: true
}

/** Reads Meet in a browser. Showing its pages slows a browser down, so only one with a window that may be Meet is asked to. */
export function createMeetPass(
  native: MeetingAxModule,
  { hosts, selectors, source }: MeetAxConfig,
  { post, log, dump, now }: PassTools
): Pass {
  const latch = new MeetSelfLatch()
  const armed = new Set<string>()
  let previousRoot: MeetRootKey | undefined

  const blind = (reason: string | undefined, { windowIdUnavailable = 0 }): MeetingAxWorkerMessage => ({
    type: 'blind',
    reason: reason || 'error',
    meet: { host: null, selectors: source, windowIdUnavailable, page: null }
  })

  const arm = (bundleId: string): void => {
    // The native call comes first in the condition, so a browser is armed again on each look that
    // finds it, while `armed` keeps the log line and the message to the first successful write.
    if (!native.armAccessibility?.(bundleId, MEET_ARM_ATTRIBUTE).wrote || armed.has(bundleId)) return
    armed.add(bundleId)
    log(`[meeting-ax] meet-ax-armed ${bundleId} ${MEET_ARM_ATTRIBUTE}`)
    post({ type: 'armed', bundleId, attribute: MEET_ARM_ATTRIBUTE })
  }

  return () => {
    if (!native.snapshotWebAreas || !native.armAccessibility) return { type: 'unavailable' }
    const listing = native.snapshotWebAreas(hosts, { findWebAreas: false })
    if (!listing.ok) return blind(listing.reason, listing)
    const bundleIds = [...new Set(listing.hosts.filter((host) => meetLikeTitles(host).length > 0).map(({ bundleId }) => bundleId))]
    if (bundleIds.length === 0) return blind('no-meet-window', listing)
    bundleIds.forEach(arm)

    const windowTitles = [...new Set(listing.hosts.flatMap(meetLikeTitles))]
    // A title with 'meet' in it is enough for a window to be searched, but only those that also
    // pass `isMeetWindowTitle` are listed as ones whose page may be blank.
    const blankPageWindowTitles = windowTitles.filter(isMeetWindowTitle)
    const snapshot = native.snapshotWebAreas(bundleIds, { ...MEET_WEB_AREA_OPTIONS, windowTitles, blankPageWindowTitles })
    if (!snapshot.ok) return blind(snapshot.reason, snapshot)
    const choice = pickMeetRoot(snapshot, previousRoot, selectors)
    if (choice.kind === 'blind') return blind(choice.reason, snapshot)

    // Set only after a successful choice, so a blind look in between keeps the earlier root for
    // the next `pickMeetRoot`.
    previousRoot = choice.key
    const observedAtMs = now()
    const { root, page } = choice
    const { bundleId: host, appVersion = null } = choice.host
    const { truncated, windowIdUnavailable } = snapshot
    dump(observedAtMs, { host, appVersion, page, truncated, tree: root })
    const roster = parseMeetAxRoster({ root, observedAtMs, selectors, latch, truncated, appVersion })
    return { type: 'roster', roster, meet: { host, selectors: source, windowIdUnavailable, page } }
  }
}

function meetLikeTitles({ windows }: BrowserHost): string[] {
  // An empty array flattens to nothing, so windows of another subrole or without a fitting title
  // drop out of the list.
  return windows.flatMap(({ subrole, title = '' }) => (subrole === 'AXStandardWindow' && looksLikeMeetTitle(title) ? title : []))
}

function looksLikeMeetTitle(title: string): boolean {
  // 'Team Meeting' passes too, which costs the arming of that browser; `pickMeetRoot` makes the
  // real choice later.
  return title.toLowerCase().includes('meet')
}

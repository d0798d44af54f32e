/*
 * Reads the Zoom or Teams window through the native module and turns the snapshot into a roster. A
 * failed snapshot, or one without a meeting window, comes back as a blind reading with a reason.
 * Each created pass keeps one `TeamsFloor` across its looks, because the Teams parser is handed
 * the same one every time.
 */
import type { MeetingAxModule, SnapshotOptions } from '#native/meeting-ax/meeting-ax-module.ts'
import { BUNDLE_IDS } from '../meeting-apps.ts'
import { TeamsFloor } from '../rosters/teams-floor.ts'
import { parseTeamsRoster } from '../rosters/teams-roster.ts'
import { parseZoomRoster } from '../rosters/zoom-roster.ts'
import type { Pass, PassTools } from './pass.ts'

const SNAPSHOT_OPTIONS: Record<'zoom' | 'teams', SnapshotOptions> = {
  zoom: { maxDepth: 10, maxNodes: 4000, timeBudgetMs: 300 },
  teams: { maxDepth: 60, maxNodes: 12_000, timeBudgetMs: 1200, perWindowBudgetMs: 600, maxChildrenPerElement: 250, readDomClasses: true }
}

/** Reads an app that has windows of its own. */
export function createAppPass(native: MeetingAxModule, app: 'zoom' | 'teams', { log, dump, now }: PassTools): Pass {
  const floor = new TeamsFloor()
  let armingLogged = false

  return () => {
    // Arming is asked for before every Teams snapshot, not just the first; only the log line is
    // limited to one.
    if (app === 'teams' && native.armEnhancedUserInterface?.(BUNDLE_IDS.teams).wrote && !armingLogged) {
      armingLogged = true
      log('[meeting-ax] teams-ax-armed')
    }
    const snapshot = native.snapshotApp(BUNDLE_IDS[app], SNAPSHOT_OPTIONS[app])
    if (!snapshot.ok) return { type: 'blind', reason: snapshot.reason || 'error' }
    const observedAtMs = now()
    dump(observedAtMs, snapshot)
    const roster = app === 'zoom' ? parseZoomRoster({ snapshot, observedAtMs }) : parseTeamsRoster({ snapshot, observedAtMs, floor })
    return roster.meetingWindowPresent ? { type: 'roster', roster } : { type: 'blind', reason: 'no-meeting-window' }
  }
}

/*
 * Decides what the tray's menu holds, as plain entries that know nothing of the system's menus.
 * `selectUpcomingMenuEvents` picks and sorts the events; `buildMenuBarModel` puts the first under
 * a heading of its own, groups the rest by day and ends with the fixed entries. Events and actions
 * are named by id only, which whoever draws the menu must resolve.
 */
import type { MenuBarCalendarEvent, MenuBarSnapshot } from '#shared/windows/menu-bar-snapshot.ts'
import { PRODUCT_NAME } from '../product-name.ts'
import { dayHeading, dayKey, formatEventSublabel, ongoingRemainingHeading, verboseRelativeStart } from './event-texts.ts'
import { eventTimes } from './event-times.ts'

const MAX_MENU_EVENTS = 10
const UPCOMING_WINDOW_MS = 24 * 60 * 60_000

export type MenuBarActionId = 'openKiroa' | 'startTranscription' | 'openSettings' | 'checkForUpdates' | 'quit'

export type MenuBarModelEntry =
  | { kind: 'header'; label: string }
  | { kind: 'separator' }
  | { kind: 'event'; label: string; sublabel?: string; eventId: string; showsVideoIcon: boolean }
  | { kind: 'action'; label: string; enabled: boolean; actionId: MenuBarActionId }

const separator: MenuBarModelEntry = { kind: 'separator' }
const header = (label: string): MenuBarModelEntry => ({ kind: 'header', label })
const action = (label: string, actionId: MenuBarActionId, enabled = true): MenuBarModelEntry => ({
  kind: 'action',
  label,
  enabled,
  actionId
})

/** What is running or starts within a day, earliest first. */
export function selectUpcomingMenuEvents(events: readonly MenuBarCalendarEvent[], now: number): MenuBarCalendarEvent[] {
  return events
    .flatMap((event) => {
      const { start, end } = eventTimes(event)
      // A start exactly 24 hours ahead is still in; an event without a readable start is left out.
      if (start === undefined || start > now + UPCOMING_WINDOW_MS) return []
      // With an end, an event stays until that has passed. Without one it goes as soon as it has
      // begun, since nothing would tell when to drop it.
      return (end === undefined ? start >= now : end > now) ? { event, start } : []
    })
    .sort((a, b) => a.start - b.start)
    .slice(0, MAX_MENU_EVENTS)
    .map(({ event }) => event)
}

/** The tray's menu, the same on every system. */
export function buildMenuBarModel(
  snapshot: MenuBarSnapshot,
  now: number,
  options: { appVersion: string; canCheckForUpdates: boolean }
): MenuBarModelEntry[] {
  // The limit of ten includes `next`, so at most nine follow in `later`.
  const [next, ...later] = selectUpcomingMenuEvents(snapshot.events, now)
  return [
    ...(next ? nextEventEntries(next, now) : [header('No upcoming meetings')]),
    ...later.flatMap((event, index) => {
      // The first of the later events opens a day even if it shares that of `next`, which stands
      // under a relative time and not under a day.
      const opensDay = index === 0 || dayKey(event) !== dayKey(later[index - 1]!)
      return [...(opensDay ? [separator, header(dayHeading(event, now))] : []), eventEntry(event)]
    }),
    separator,
    action(`Open ${PRODUCT_NAME}`, 'openKiroa'),
    action('Start transcription', 'startTranscription', snapshot.canStartTranscription),
    action('Settings', 'openSettings'),
    separator,
    header(`${PRODUCT_NAME} v${options.appVersion}`),
    action('Check for updates…', 'checkForUpdates', options.canCheckForUpdates),
    separator,
    action(`Quit ${PRODUCT_NAME}`, 'quit')
  ]
}

function nextEventEntries(event: MenuBarCalendarEvent, now: number): MenuBarModelEntry[] {
  const remaining = ongoingRemainingHeading(event, now)
  // Only a timed event that is running and has an end can show the icon, as `remaining` is
  // undefined for others.
  const showsVideoIcon = remaining !== undefined && event.hasVideoLink
  return [header(remaining ?? verboseRelativeStart(event, now)), eventEntry(event, { showsVideoIcon })]
}

function eventEntry(event: MenuBarCalendarEvent, { showsVideoIcon = false } = {}): MenuBarModelEntry {
  // An empty second line becomes undefined, so that none is shown.
  return { kind: 'event', label: event.title, sublabel: formatEventSublabel(event) || undefined, eventId: event.id, showsVideoIcon }
}

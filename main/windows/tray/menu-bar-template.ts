/*
 * Turns the menu model into items for the system's menu, with click handlers attached. The
 * snapshot and `now` go to both the event lookup and the model, so the two select the same events.
 */
import { hostPlatform } from '#native/host/host-platform.ts'
import { app } from '#native/shell/app.ts'
import { SEPARATOR, type MenuItem } from '#native/shell/menus/menu-item.ts'
import type { MenuBarCalendarEvent, MenuBarSnapshot } from '#shared/windows/menu-bar-snapshot.ts'
import { UpdateService } from '../updates/update-service.ts'
import { buildMenuBarModel, selectUpcomingMenuEvents, type MenuBarActionId } from './menu-bar-model.ts'
import { loadVideoMenuIcon } from './tray-icons.ts'

/**
 * Being a `Record`, it makes the compiler ask for a handler for each new action id.
 */
export type MenuBarActions = Record<MenuBarActionId, () => void> & { openEvent: (event: MenuBarCalendarEvent) => void }

/** The tray's menu as this system shows it: only macOS has headers, second lines and pictures. */
export function buildMenuBarTemplate(snapshot: MenuBarSnapshot, now: number, actions: MenuBarActions): MenuItem[] {
  const isMac = hostPlatform() === 'darwin'
  // An entry carries only an id, while `openEvent` needs the whole event.
  const events = new Map(selectUpcomingMenuEvents(snapshot.events, now).map((event) => [event.id, event]))
  const model = buildMenuBarModel(snapshot, now, { appVersion: app.version, canCheckForUpdates: UpdateService.shouldShowUpdateCheck() })
  return model.map((entry): MenuItem => {
    if (entry.kind === 'separator') return SEPARATOR
    const { label } = entry
    // Elsewhere a disabled item takes the place of a header.
    if (entry.kind === 'header') return isMac ? { type: 'header', label } : { label, isEnabled: false }
    if (entry.kind === 'action') return { label, isEnabled: entry.enabled, click: actions[entry.actionId] }
    const { sublabel, showsVideoIcon, eventId } = entry
    const click = (): void => actions.openEvent(events.get(eventId)!)
    if (isMac) return { label, sublabel, icon: showsVideoIcon ? loadVideoMenuIcon() : undefined, click }
    // The second line is joined to the label here, so that time and location are not lost.
    return { label: sublabel ? `${label} · ${sublabel}` : label, click }
  })
}

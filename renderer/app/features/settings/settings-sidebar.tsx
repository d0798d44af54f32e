/*
 * Shows the way back, the search and the links to the settings pages. One result of
 * useSettingsVisibility decides both which links appear and which settings the search offers, so
 * the two follow the same flags. The links take their names from the page labels and mark the
 * current page by comparing their target with the router's path.
 */
import { Link, useLocation, useNavigate, useRouter } from '@tanstack/react-router'
import { ArrowLeft, AudioLines, Bell, MessageCircle, Mic, ShieldCheck, SlidersHorizontal, type LucideIcon } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'
import { cn } from '#packages/ui/index.ts'
import { detach } from '../../base/error-reporting/detach.ts'
import { isPathActive } from '../../base/navigation/is-path-active.ts'
import { SIDEBAR_ROW } from '../../base/navigation/sidebar-row.ts'
import { readLastNonSettingsPath } from './last-non-settings-path.ts'
import { settingsPageLabel, type SettingsPath } from './settings-pages.ts'
import { SettingsSearch } from './settings-search.tsx'
import { useSettingsVisibility } from './use-settings-visibility.ts'

interface SettingsNavItem {
  to: SettingsPath
  icon: LucideIcon
}

/**
 * Used when readLastNonSettingsPath gives null or undefined. The back button pushes a path instead
 * of stepping back in the history, where the previous entry may be another settings page.
 */
const FALLBACK_BACK_URL = '/events'

const NAV_ITEMS: readonly SettingsNavItem[] = [
  { to: '/settings/general', icon: SlidersHorizontal },
  { to: '/settings/recording', icon: AudioLines },
  { to: '/settings/notifications', icon: Bell },
  { to: '/settings/permissions', icon: ShieldCheck }
]
/**
 * Kept out of NAV_ITEMS because it shows only while imessageEnabled is set; it then comes last in
 * the group.
 */
const IMESSAGE_NAV_ITEM: SettingsNavItem = { to: '/settings/imessage', icon: MessageCircle }
const DEVELOPER_NAV_ITEM: SettingsNavItem = { to: '/settings/transcription', icon: Mic }

/** Takes the sidebar's place while a settings page is open. */
export function SettingsSidebar() {
  // Opens a search result: the setting's id becomes the hash, and the row with that id is scrolled
  // to the middle of the view.
  const navigate = useNavigate()
  const { history } = useRouter()
  // The remaining flags go to the search as a whole, so a flag added to the hook's result gets
  // there without a change here.
  const { internal: developerToolsEnabled, ...visibility } = useSettingsVisibility()
  const ownItems = visibility.imessageEnabled ? [...NAV_ITEMS, IMESSAGE_NAV_ITEM] : NAV_ITEMS

  return (
    <div className="flex h-full w-56 shrink-0 flex-col gap-3 overflow-y-auto px-2 pt-12 pb-2 select-none">
      <div className="flex flex-col gap-0.5">
        <button
          type="button"
          data-testid="settings-back-button"
          data-active={false}
          onClick={() => history.push(readLastNonSettingsPath() ?? FALLBACK_BACK_URL)}
          className={cn(SIDEBAR_ROW, 'h-8 font-medium')}
        >
          <ArrowLeft aria-hidden />
          {translate('desktop:settings.back', 'Back to Kiroa')}
        </button>
        <SettingsSearch
          {...visibility}
          developerToolsEnabled={developerToolsEnabled}
          onSelect={({ path, id }) => detach(navigate({ to: path, hash: id, hashScrollIntoView: { block: 'center' } }), 'open a setting')}
        />
      </div>
      <NavGroup name={translate('desktop:settings.groups.yours', 'Your settings')} items={ownItems} />
      {developerToolsEnabled && (
        <NavGroup name={translate('desktop:settings.groups.developer', 'Developer')} items={[DEVELOPER_NAV_ITEM]} />
      )}
    </div>
  )
}

function NavGroup({ name, items }: { name: string; items: readonly SettingsNavItem[] }) {
  // Selecting only the pathname keeps a change of the hash alone, as when a search result on the
  // same page is chosen, from rendering the links again.
  const path = useLocation({ select: ({ pathname }) => pathname })
  return (
    <section>
      <h2 className="flex h-7 items-center px-2 text-caption font-medium text-secondary">{name}</h2>
      <nav aria-label={name} className="flex flex-col gap-0.5">
        {items.map(({ to, icon: Icon }) => {
          // One result sets both aria-current and data-active, so what is announced and what is
          // marked can't differ.
          const isCurrent = isPathActive(path, to)
          return (
            <Link
              key={to}
              to={to}
              aria-current={isCurrent ? 'page' : undefined}
              data-active={isCurrent}
              className={cn(SIDEBAR_ROW, 'h-8 font-medium')}
            >
              <Icon aria-hidden />
              <span className="truncate">{settingsPageLabel(to)}</span>
            </Link>
          )
        })}
      </nav>
    </section>
  )
}

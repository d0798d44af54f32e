/*
 * Offers the settings that are visible right now in a dialog, grouped under the names of their
 * tabs and narrowed as the user types. The visibility flags go through getSearchableSettings, the
 * result through groupByTab, and each setting becomes an item whose keywords the filter of Command
 * compares with the query. Choosing one closes the dialog and hands the setting to the parent,
 * which does the navigating.
 */
import { ArrowUpRight, Search } from 'lucide-react'
import { useState } from 'react'
import { translate } from '#packages/i18n/index.ts'
import {
  cn,
  Command,
  CommandEmpty,
  CommandGroup,
  CommandInput,
  CommandItem,
  CommandList,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogTitle,
  DialogTrigger
} from '#packages/ui/index.ts'
import { SIDEBAR_ROW } from '../../base/navigation/sidebar-row.ts'
import { getSearchableSettings, matchesSetting, type SearchableSetting, type SettingsVisibility } from './searchable-settings.ts'

/**
 * The flag for internal settings is left out because callers pass it as developerToolsEnabled; it
 * gets its old name back when the settings are looked up.
 */
interface SettingsSearchProps extends Omit<SettingsVisibility, 'internal'> {
  developerToolsEnabled: boolean
  onSelect(setting: Pick<SearchableSetting, 'path' | 'id'>): void
}

/** A button that opens a search over all settings. */
export function SettingsSearch({ onSelect, developerToolsEnabled, ...visibility }: SettingsSearchProps) {
  const [isOpen, setIsOpen] = useState(false)
  // Worked out on each render, so a flag that changes while the dialog is open changes the list
  // too. The platform comes from the desktop bridge and not from the props.
  const settings = getSearchableSettings({ ...visibility, internal: developerToolsEnabled, platform: window.desktopBridge.platform })
  const tabs = Object.entries(groupByTab(settings))
  const title = translate('desktop:settings.search.title', 'Search settings')
  const label = translate('desktop:settings.search.label', 'Search all settings')

  // The filter below ignores the item's value, since the id is already among the keywords. It
  // returns just 1 or 0, so no match ranks above another.
  return (
    <Dialog open={isOpen} onOpenChange={setIsOpen}>
      <DialogTrigger data-active={false} className={cn(SIDEBAR_ROW, 'h-8 w-full font-medium')}>
        <Search aria-hidden />
        {title}
      </DialogTrigger>
      <DialogContent hideCloseButton className="top-[15%] block max-w-lg translate-y-0 overflow-hidden p-0">
        <DialogTitle className="sr-only">{title}</DialogTitle>
        <DialogDescription className="sr-only">
          {translate(
            'desktop:settings.search.description',
            'Find a setting by name, description, or tab. Use arrow keys to choose a result and Enter to open it.'
          )}
        </DialogDescription>
        <Command label={label} filter={(_id, query, keywords) => (matchesSetting(keywords?.join(' ') ?? '', query) ? 1 : 0)}>
          <CommandInput placeholder={translate('desktop:settings.search.placeholder', 'Search all settings…')} aria-label={label} />
          <CommandList className="max-h-96 p-1">
            <CommandEmpty className="text-secondary">
              {translate('desktop:settings.search.empty', 'No settings found. Try “audio”, “theme”, or “notifications”.')}
            </CommandEmpty>
            {tabs.map(([tab, entries]) => (
              <CommandGroup key={tab} heading={tab}>
                {entries.map((setting) => (
                  <SettingItem
                    key={setting.id}
                    setting={setting}
                    onSelect={() => {
                      // Navigating does not touch isOpen, so the dialog has to be closed here or
                      // it would stay over the row it leads to.
                      setIsOpen(false)
                      onSelect(setting)
                    }}
                  />
                ))}
              </CommandGroup>
            ))}
          </CommandList>
        </Command>
      </DialogContent>
    </Dialog>
  )
}

/**
 * The id serves as the item's value because Command tells items apart by it. What can be searched
 * is exactly the keywords array, so a new searchable field has to be added there.
 */
function SettingItem({ setting, onSelect }: { setting: SearchableSetting; onSelect(): void }) {
  const { id, title, description, tab, keywords } = setting
  return (
    <CommandItem value={id} keywords={[id, title, description, tab, keywords]} onSelect={onSelect}>
      <span className="flex min-w-0 flex-1 flex-col">
        <span className="truncate">{title}</span>
        <span className="truncate text-caption text-secondary">{description}</span>
      </span>
      <ArrowUpRight aria-hidden />
    </CommandItem>
  )
}

/** Pages and settings keep the order in which they are listed. */
function groupByTab(settings: SearchableSetting[]): Record<string, SearchableSetting[]> {
  const tabs: Record<string, SearchableSetting[]> = {}
  // Tabs General, Recording, General give General the first and third setting and Recording the
  // second.
  for (const setting of settings) (tabs[setting.tab] ??= []).push(setting)
  return tabs
}

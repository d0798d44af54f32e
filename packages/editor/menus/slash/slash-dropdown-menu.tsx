/*
 * Puts the "/" menu together from the general suggestion menu and a list drawn in labelled groups.
 * For each query the entries that this editor can run are fetched and ranked, and SuggestionMenu
 * hands them to the list along with the selected index. A picked entry goes back through the
 * list's onSelect, which removes the typed text before the entry runs.
 */
import { Fragment } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { ButtonGroup } from '../../ui/primitives/button.tsx'
import { CardGroupLabel, CardItemGroup } from '../../ui/primitives/card.tsx'
import { Separator } from '../../ui/primitives/separator.tsx'
import { rankSuggestionItems, type SuggestionItem, type SuggestionListProps } from '../suggestion/suggestion-item.ts'
import { SuggestionCard, SuggestionEntry, type SuggestionEntryProps } from '../suggestion/suggestion-list.tsx'
import { SuggestionMenu, type SuggestionMenuProps } from '../suggestion/suggestion-menu.tsx'
import { getSlashMenuItems, groupSlashMenuItems, type SlashDropdownMenuConfig } from './slash-menu-items.ts'

/** Behind words only a whole title asks for an entry: "send /quote" is a sentence. */
const firstEntry: SuggestionMenuProps['startIndex'] = ({ items, query, startsLine }) =>
  startsLine ? 0 : items.findIndex(({ title }) => title.toLowerCase() === query.toLowerCase())

/** The menu of block types and inserts that "/" opens. */
export function SlashDropdownMenu({
  config,
  ...props
}: Omit<SuggestionMenuProps, 'children' | 'portal'> & { config?: SlashDropdownMenuConfig }) {
  // The caller's props come after the defaults and may replace them, but portal follows the props
  // and stays on. As for firstEntry, "/quote" behind words gives -1, as quote is only a keyword of
  // Blockquote, while "/table" finds the title Table.
  return (
    <SuggestionMenu
      char="/"
      pluginKey="slashDropdownMenu"
      decorationClass="editor-slash-decoration"
      decorationContent={translate('pkg-editor:slashDropdownMenu.filterPlaceholder', 'Filter...')}
      selector="editor-slash-dropdown-menu"
      startIndex={firstEntry}
      items={({ query, editor }) => rankSuggestionItems(getSlashMenuItems(editor, config), query)}
      {...props}
      portal
    >
      {(list) => <SlashMenuList {...list} />}
    </SuggestionMenu>
  )
}

function SlashMenuList({ items, selectedIndex = -1, onSelect }: SuggestionListProps) {
  // The popup stays open with no matches, so an empty card would otherwise show.
  if (items.length === 0) return null

  // selectedIndex counts through the flat list, not within a group, so the selected entry is found
  // by identity. At -1 the lookup gives undefined and no entry is marked.
  return (
    <SuggestionCard className="editor-slash-card">
      {groupSlashMenuItems(items).map(([group, members], index) => (
        <Fragment key={group}>
          {index > 0 && <Separator orientation="horizontal" decorative />}
          <CardItemGroup>
            {group && <CardGroupLabel>{group}</CardGroupLabel>}
            <ButtonGroup aria-label={group || undefined}>
              {members.map((item) => (
                <SlashMenuItemButton
                  key={item.title}
                  item={item}
                  isSelected={item === items[selectedIndex]}
                  onSelect={() => onSelect(item)}
                />
              ))}
            </ButtonGroup>
          </CardItemGroup>
        </Fragment>
      ))}
    </SuggestionCard>
  )
}

/**
 * JSX takes a lowercase tag for an HTML element, hence the renaming of badge to Badge.
 */
const SlashMenuItemButton = ({ item: { badge: Badge, title }, ...entry }: SuggestionEntryProps & { item: SuggestionItem }) => (
  <SuggestionEntry {...entry}>
    {Badge && <Badge className="editor-button-icon" />}
    <span className="editor-button-text">{title}</span>
  </SuggestionEntry>
)

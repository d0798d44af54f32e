import { translate } from '#packages/i18n/index.ts'
import { useRef, useState, type ComponentProps, type KeyboardEvent } from 'react'
import { Button } from '../button/button.tsx'
import { cn } from '../cn.ts'
import { Command, CommandEmpty, CommandItem, CommandList } from '../command/command.tsx'
import { isComposing } from '../keyboard/is-composing.ts'
import { Skeleton } from '../skeleton/skeleton.tsx'
import type { ComboboxPartProps } from './combobox-props.ts'
import { LevelHeader } from './level-header.tsx'
import { isNavigationKey, nextHighlighted } from './navigation.ts'
import { rowValue } from './option-item.tsx'
import { OptionRows, VirtualOptionRows } from './option-rows.tsx'
import { ScrollShadows } from './scroll-shadows.tsx'
import { SearchField, searchPlaceholder } from './search-field.tsx'
import { scrollToRow } from './use-virtual-rows.ts'

const DEFAULT_MAX_HEIGHT = 300
const LOADING_ROWS = 5

/** The search field and the rows under it. */
export function ComboboxList(props: ComboboxPartProps) {
  const { combobox, loading, showSearch = true, maxHeight = 'auto', virtual = false, itemHeight = 35 } = props
  const { listedOptions, parents } = combobox
  const scroller = useRef<HTMLDivElement>(null)
  const [highlighted, setHighlighted] = useState(() => firstHighlighted(props))

  const height = getViewportAwareHeight(maxHeight)
  const customContent = parents.at(-1)?.childrenContent
  const isVirtual = virtual && !loading && !customContent

  /** The command list knows only the rows that are drawn, so here the keys walk through the whole list. */
  const moveHighlight = (event: KeyboardEvent) => {
    if (!isNavigationKey(event.key) || isComposing(event) || event.altKey || event.ctrlKey || event.metaKey) return
    event.preventDefault()
    event.stopPropagation()
    const from = listedOptions.findIndex((option) => rowValue(option) === highlighted)
    const next = nextHighlighted(listedOptions, from, event.key)
    if (next === undefined || !scroller.current) return
    setHighlighted(rowValue(listedOptions[next]!))
    scrollToRow(scroller.current, next, itemHeight, 'auto')
  }

  return (
    <Command
      shouldFilter={false}
      label={props.label ?? searchPlaceholder(props)}
      {...(isVirtual ? { value: highlighted, onValueChange: setHighlighted, onKeyDown: moveHighlight } : { defaultValue: highlighted })}
      className="min-h-0 rounded-none bg-transparent"
      style={{ height: virtual || maxHeight !== 'auto' ? height : 'auto' }}
    >
      {parents.length > 0 && (
        <KeysOfItsOwn>
          <LevelHeader combobox={combobox} />
        </KeysOfItsOwn>
      )}
      {showSearch && <SearchField {...props} />}
      <div className="relative flex min-h-0 flex-col">
        {customContent && !loading ? (
          <KeysOfItsOwn>{customContent}</KeysOfItsOwn>
        ) : (
          <CommandList
            ref={isVirtual ? undefined : scroller}
            label={props.label}
            className={cn('outline-none', isVirtual ? 'max-h-none overflow-hidden px-1' : 'p-1')}
          >
            {loading ? (
              <LoadingRows />
            ) : (
              <>
                <NothingFound {...props} />
                {isVirtual && listedOptions.length > 0 ? (
                  <VirtualOptionRows
                    {...props}
                    scroller={scroller}
                    itemHeight={itemHeight}
                    highlighted={highlighted}
                    height={`calc(${height} - ${showSearch ? 2.75 : 0}rem - ${parents.length > 0 ? 2.5 : 0}rem)`}
                  />
                ) : (
                  <OptionRows {...props} />
                )}
              </>
            )}
          </CommandList>
        )}
        <ScrollShadows scroller={scroller} edges={props.scrollShadow} rowCount={listedOptions.length} />
      </div>
    </Command>
  )
}

/** A list opens at the option that is selected. */
function firstHighlighted({ combobox, disableAutoScroll }: ComboboxPartProps): string {
  const selected = combobox.listedOptions.find(({ value }) => value === combobox.selectedValues[0])
  return combobox.mode === 'single' && selected && !disableAutoScroll ? rowValue(selected) : ''
}

/** The wanted height, or what there is beside the trigger. */
function getViewportAwareHeight(maxHeight: number | 'auto'): string {
  const wanted = `${maxHeight === 'auto' ? DEFAULT_MAX_HEIGHT : maxHeight}px`
  return `min(${wanted}, var(--radix-popover-content-available-height, ${wanted}))`
}

function LoadingRows() {
  return Array.from({ length: LOADING_ROWS }, (_, row) => (
    <CommandItem key={row} disabled value={`loading-${row}`}>
      <Skeleton className="size-4 rounded-full" />
      <Skeleton className="h-4 flex-1" />
    </CommandItem>
  ))
}

/** Stands in an empty list. A text that the caller searched for can still be created. */
function NothingFound({ combobox, emptyMessage }: ComboboxPartProps) {
  const typed = combobox.search.trim()
  if (!combobox.canCreate || !typed) {
    return (
      <CommandEmpty className="px-2 text-table-cell text-secondary">
        {emptyMessage ?? translate('pkg-ui:combobox.noResultsFound', 'No results found.')}
      </CommandEmpty>
    )
  }
  return (
    <CommandEmpty className="p-0">
      <KeysOfItsOwn>
        <Button
          variant="ghost"
          aria-label={translate('pkg-ui:combobox.createAria', 'Create {{value}}', { value: typed })}
          onClick={() => combobox.createValue(typed)}
          className="w-full justify-start text-x-small text-secondary"
        >
          {translate('pkg-ui:combobox.createLabel', 'Create "{{value}}"', { value: combobox.search })}
        </Button>
      </KeysOfItsOwn>
    </CommandEmpty>
  )
}

/** Holds controls whose Enter, arrows, Home and End the command list around them would take for itself. */
function KeysOfItsOwn(props: ComponentProps<'div'>) {
  return <div onKeyDown={(event) => event.stopPropagation()} {...props} />
}

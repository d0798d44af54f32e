import { translate } from '#packages/i18n/index.ts'
import { useEffect, useLayoutEffect, useRef, useState, type ComponentProps, type KeyboardEvent } from 'react'
import { Button } from '../button/button.tsx'
import { cn } from '../cn.ts'
import { Command, CommandEmpty, CommandItem, CommandList } from '../command/command.tsx'
import { isComposing } from '../keyboard/is-composing.ts'
import { Skeleton } from '../skeleton/skeleton.tsx'
import { COMMAND_INPUT_HEIGHT } from './combobox-looks.ts'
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

/** The search field and the rows of one level. Each level gets a list of its own, which starts at its first row. */
export function ComboboxList(props: ComboboxPartProps) {
  const { combobox, loading, showSearch = true, maxHeight = 'auto', virtual = false, itemHeight = 35 } = props
  const { filteredOptions, parents } = combobox
  const list = useRef<HTMLDivElement>(null)
  const scroller = useRef<HTMLDivElement>(null)
  const [virtualActiveValue, setVirtualActiveValue] = useState(() => firstHighlighted(props))

  useLayoutEffect(() => {
    // The list of the level before had the focus and took it away with it.
    if (document.activeElement === document.body) focusList(list.current)
  }, [])

  useEffect(() => {
    // Until the panel has found its place, the list is as high as it likes, and its highlighted row may end up out of sight.
    const frame = requestAnimationFrame(() => scrollToSelectedOption(list.current))
    return () => cancelAnimationFrame(frame)
  }, [])

  const height = getViewportAwareHeight(maxHeight)
  const customContent = parents.at(-1)?.childrenContent
  const isVirtual = virtual && !loading && !customContent

  /** The command list knows only the rows that are drawn, so here the keys walk through the whole list. */
  const handleVirtualKeyDown = (event: KeyboardEvent) => {
    if (!isNavigationKey(event.key) || isComposing(event) || event.altKey || event.ctrlKey || event.metaKey) return
    event.preventDefault()
    event.stopPropagation()
    const from = filteredOptions.findIndex((option) => rowValue(option) === virtualActiveValue)
    const next = nextHighlighted(filteredOptions, from, event.key)
    if (next === undefined || !scroller.current) return
    setVirtualActiveValue(rowValue(filteredOptions[next]!))
    scrollToRow(scroller.current, next, itemHeight, 'auto')
  }

  return (
    <Command
      ref={list}
      shouldFilter={false}
      label={props.label ?? searchPlaceholder(props)}
      {...(isVirtual
        ? { value: virtualActiveValue, onValueChange: setVirtualActiveValue, onKeyDown: handleVirtualKeyDown }
        : { defaultValue: virtualActiveValue })}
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
                {isVirtual ? (
                  <VirtualOptionRows
                    {...props}
                    scroller={scroller}
                    itemHeight={itemHeight}
                    height={`calc(${height} - ${showSearch ? COMMAND_INPUT_HEIGHT : 0}rem - ${parents.length > 0 ? 2.5 : 0}rem)`}
                  />
                ) : (
                  <OptionRows {...props} />
                )}
              </>
            )}
          </CommandList>
        )}
        <ScrollShadows scroller={scroller} edges={props.scrollShadow} rowCount={filteredOptions.length} />
      </div>
    </Command>
  )
}

/** Puts the focus where typing searches and the arrow keys walk through the list. */
export function focusList(panel: HTMLElement | null): void {
  panel?.querySelector<HTMLElement>('[cmdk-input], [cmdk-list]')?.focus({ preventScroll: true })
}

function scrollToSelectedOption(list: HTMLElement | null): void {
  list?.querySelector('[cmdk-item][aria-selected="true"]')?.scrollIntoView({ block: 'nearest' })
}

/** A list opens at the option that is selected. */
function firstHighlighted({ combobox, disableAutoScroll }: ComboboxPartProps): string {
  const selected = combobox.filteredOptions.find(({ value }) => value === combobox.selectedValues[0])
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

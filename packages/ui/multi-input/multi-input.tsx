/*
 * Lets a user build a list of distinct texts: a trigger shows the items as chips with their count,
 * and a popover holds the field and the removable entries. `MultiInput` owns the items, the open
 * state and the half-typed entry, and hands them to `ItemEditor`, which reports each change back
 * through callbacks. Items and open state can each be held by the caller instead; then the
 * component only reports what it wants and waits for new props. The entry lives above the popover
 * because the panel's content is unmounted when it closes.
 */
import { translate } from '#packages/i18n/index.ts'
import { ChevronDown, ChevronUp, Plus, X } from 'lucide-react'
import { useLayoutEffect, useRef, useState, type ComponentProps, type KeyboardEvent } from 'react'
import { flushSync } from 'react-dom'
import { Badge } from '../badge/badge.tsx'
import { Button } from '../button/button.tsx'
import { cn } from '../cn.ts'
import { Input } from '../input/input.tsx'
import { isComposing } from '../keyboard/is-composing.ts'
import { Popover, PopoverContent, PopoverTrigger } from '../popover/popover.tsx'
import { useFollowingState } from '../state/use-following-state.ts'
import { isOverflowing } from '../truncate-text/is-overflowing.ts'

export interface MultiInputProps extends Pick<ComponentProps<'button'>, 'ref' | 'className' | 'aria-label'> {
  /** The items, where the caller holds them. */
  value?: string[]
  /** Told the whole list after every change. */
  onValueChange?: (items: string[]) => void
  placeholder?: string
  popoverPlaceholder?: string
  disabled?: boolean
  /**
   * Limits only what the user adds. A longer list given through `value` is shown whole. Without it
   * there is no limit.
   */
  maxItems?: number
  open?: boolean
  onOpenChange?: (open: boolean) => void
  /** Follows the number of items. */
  countBadgeText?: string
}

/** A list of texts that the user types one by one. */
export function MultiInput({
  value,
  onValueChange,
  placeholder = translate('pkg-ui:multiInput.addItems', 'Add items...'),
  popoverPlaceholder,
  disabled = false,
  maxItems,
  open,
  onOpenChange,
  countBadgeText,
  className,
  ...props
}: MultiInputProps) {
  // A given list wins. Without one the current items stay, starting from an empty list.
  const [items, setItems] = useFollowingState<string[], string[] | undefined>(value, (given, current = []) => given ?? current)
  const [wantsOpen, setWantsOpen] = useFollowingState<boolean, boolean | undefined>(open, (given, current = false) => given ?? current)
  /** What is half typed is still there when the list opens again. */
  const [entry, setEntry] = useState('')
  // Being disabled closes the list without changing `wantsOpen` or calling `onOpenChange`, so a
  // list that was open shows again once it is enabled.
  const isOpen = wantsOpen && !disabled
  const isEmpty = items.length === 0

  // The component's own state changes only where the caller doesn't hold `open`. The caller is
  // told in both cases, and one who holds `open` but ignores the call keeps the list as it is.
  const changeOpen = (opens: boolean) => {
    if (open === undefined) setWantsOpen(opens)
    onOpenChange?.(opens)
  }
  // The same split for the items: stored here only if `value` is undefined, reported either way.
  const changeItems = (changed: string[]) => {
    if (value === undefined) setItems(changed)
    onValueChange?.(changed)
  }

  const Chevron = isOpen ? ChevronUp : ChevronDown
  // The other props are spread after the trigger's own, so a given `aria-label` replaces the
  // placeholder as its name. The panel keeps the placeholder as its name.
  return (
    <Popover open={isOpen} onOpenChange={changeOpen}>
      <PopoverTrigger asChild>
        <Button
          variant="outline"
          role="combobox"
          aria-label={placeholder}
          disabled={disabled}
          className={cn(
            'h-auto min-h-9 w-full min-w-0 justify-between font-normal',
            isEmpty && 'text-secondary',
            disabled && 'cursor-not-allowed',
            className
          )}
          {...props}
        >
          {isEmpty ? <span className="truncate">{placeholder}</span> : <ItemChips items={items} />}
          <span className="flex shrink-0 items-center gap-1.5">
            {!isEmpty && (
              <Badge variant="outline">
                {items.length} {countBadgeText}
              </Badge>
            )}
            {!disabled && <Chevron aria-hidden className="opacity-50" />}
          </span>
        </Button>
      </PopoverTrigger>
      <PopoverContent align="start" aria-label={placeholder} className="w-(--radix-popover-trigger-width) overflow-hidden p-0">
        <ItemEditor
          items={items}
          onChange={changeItems}
          entry={entry}
          onEntryChange={setEntry}
          maxItems={maxItems}
          placeholder={popoverPlaceholder}
        />
      </PopoverContent>
    </Popover>
  )
}

/** The items on one line, which fades out where it is cut. */
function ItemChips({ items }: { items: string[] }) {
  const row = useRef<HTMLSpanElement>(null)
  const [isCut, setIsCut] = useState(false)
  // A layout effect measures before the browser paints, so the fade doesn't appear a frame late.
  // It runs again when the items change, and on a resize of the window, since either can make the
  // row overflow or fit.
  useLayoutEffect(() => {
    const measure = () => setIsCut(row.current !== null && isOverflowing(row.current, { axis: 'x', tolerance: 0 }))
    measure()
    window.addEventListener('resize', measure)
    return () => window.removeEventListener('resize', measure)
  }, [items])
  return (
    <span ref={row} className={cn('flex min-w-0 flex-1 gap-1 overflow-hidden', isCut && 'mask-r-from-[calc(100%-2rem)]')}>
      {items.map((item, index) => (
        <Badge key={index} variant="secondary" className="shrink-0">
          {item}
        </Badge>
      ))}
    </span>
  )
}

interface ItemEditorProps {
  items: string[]
  onChange: (items: string[]) => void
  entry: string
  onEntryChange: (entry: string) => void
  maxItems: number | undefined
  placeholder: string | undefined
}

/** The panel in which items are added and removed. */
function ItemEditor({ items, onChange, entry, onEntryChange, maxItems = Infinity, placeholder }: ItemEditorProps) {
  const field = useRef<HTMLInputElement>(null)
  // Trimmed for comparing and adding only. The field keeps the raw entry, otherwise a space
  // between two words would vanish as it is typed.
  const item = entry.trim()
  const isFull = items.length >= maxItems

  const handleAddItem = () => {
    // A refused entry stays in the field to be corrected. With `['a']` listed, " a " is trimmed to
    // "a" and refused, while "A" is added, as case counts. The focus returns to the field either
    // way, so the next item can be typed at once.
    if (item && !isFull && !items.includes(item)) {
      onChange([...items, item])
      onEntryChange('')
    }
    field.current?.focus()
  }
  // Removes by text, not by position: if a caller's list holds the same text twice, both go. Such
  // lists are also why the entries are keyed by index.
  const handleRemoveItem = (removed: string) => {
    // The focus would go with the button, and a full list has to be drawn anew before its field can take it.
    flushSync(() => onChange(items.filter((other) => other !== removed)))
    field.current?.focus()
  }
  const pressKey = (event: KeyboardEvent) => {
    // An Enter that belongs to an input method passes through untouched, so it accepts the
    // suggestion without adding a half-composed item.
    if (event.key !== 'Enter' || isComposing(event)) return
    event.preventDefault()
    handleAddItem()
  }

  // A full list disables the field only when nothing but spaces is in it, so leftover text can
  // still be edited or deleted. With a limit of 1, adding "a" empties the entry and so disables
  // the field; removing "a" enables it again. The add button needs both room and text, but stays
  // enabled for a duplicate, which `handleAddItem` then refuses. The note about an empty list goes
  // as soon as something is typed.
  return (
    <>
      <div className="flex items-center gap-2 border-b p-2">
        <Input
          ref={field}
          inputSize="md"
          value={entry}
          onChange={(event) => onEntryChange(event.target.value)}
          onKeyDown={pressKey}
          disabled={isFull && !item}
          placeholder={placeholder ?? translate('pkg-ui:multiInput.addNewItem', 'Add new item...')}
          aria-label={translate('pkg-ui:multiInput.aria.addNewItem', 'Add new item')}
        />
        <Button
          variant="outline"
          size="icon"
          onClick={handleAddItem}
          disabled={isFull || !item}
          aria-label={translate('pkg-ui:multiInput.aria.addItem', 'Add item')}
          className="size-9 shrink-0"
        >
          <Plus aria-hidden />
        </Button>
      </div>
      {items.length > 0 && (
        <ul className="max-h-60 overflow-y-auto p-1">
          {items.map((listed, index) => (
            <li key={index} className="flex items-center gap-2 rounded-control py-1 pr-1 pl-2 text-small hover:bg-toggle-hover">
              <span title={listed} className="min-w-0 flex-1 truncate">
                {listed}
              </span>
              <Button
                variant="ghost"
                size="icon"
                onClick={() => handleRemoveItem(listed)}
                aria-label={translate('pkg-ui:multiInput.aria.removeItem', 'Remove {{item}}', { item: listed })}
                className="opacity-50 hover:opacity-100 focus-visible:opacity-100 [&_svg]:size-3.5"
              >
                <X aria-hidden />
              </Button>
            </li>
          ))}
        </ul>
      )}
      {items.length === 0 && !item && (
        <p className="p-4 text-center text-small text-secondary">{translate('pkg-ui:multiInput.noItemsAdded', 'No items added.')}</p>
      )}
    </>
  )
}

/*
 * Lays out the open panel: an optional header, the list and the footer. The list's key is the path
 * of nested options that were entered, so going a level down or back mounts a new list, which sets
 * up its highlight and focus afresh.
 */
import { cn } from '../cn.ts'
import { PopoverContent } from '../popover/popover.tsx'
import { ComboboxFooter } from './combobox-footer.tsx'
import { ComboboxList, focusList } from './combobox-list.tsx'
import type { ComboboxListProps, ComboboxPartProps } from './combobox-props.ts'
import { rowValue } from './option-item.tsx'
import { usePinnedPopoverSide } from './use-pinned-popover-side.ts'

/** The panel with the list, its search field and its footer. */
export function ComboboxPopover({ labelId, ...props }: ComboboxPartProps & { labelId: string | undefined }) {
  const { header, popoverAlign = 'start', popoverWidth, popoverContentDataAttributes } = props
  const [attach, side] = usePinnedPopoverSide()
  return (
    <PopoverContent
      ref={attach}
      side={side}
      align={popoverAlign}
      aria-labelledby={labelId}
      aria-label={props.label ?? props['aria-label'] ?? props.placeholder}
      onOpenAutoFocus={(event) => {
        // The first control of the panel may be "Back" or "Clear all", which is not what a first key press is meant for.
        event.preventDefault()
        // Lands on the search field, or on the list itself where `showSearch` is false.
        focusList(event.currentTarget as HTMLElement)
      }}
      style={{ width: getPopoverWidthStyle(popoverWidth) }}
      className={cn(
        'flex max-h-(--radix-popover-content-available-height) max-w-[36rem] flex-col overflow-hidden p-0',
        'min-w-[min(36rem,var(--radix-popover-trigger-width))]'
      )}
      {...popoverContentDataAttributes}
    >
      {header && <div className="border-b px-3 py-2 text-small font-medium">{header}</div>}
      <ComboboxList key={props.combobox.parents.map(rowValue).join('\n')} {...props} />
      <ComboboxFooter {...props} />
    </PopoverContent>
  )
}

function getPopoverWidthStyle(width: ComboboxListProps['popoverWidth'] = 'auto'): string | number {
  // Other strings pass through as CSS, and React reads a number as pixels. The minimum width in
  // the panel's classes still applies, so a smaller width has no effect.
  return width === 'matchTrigger' ? 'var(--radix-popover-trigger-width)' : width
}

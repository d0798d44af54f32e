import { cn } from '../cn.ts'
import { PopoverContent } from '../popover/popover.tsx'
import { ComboboxFooter } from './combobox-footer.tsx'
import { ComboboxList } from './combobox-list.tsx'
import type { ComboboxListProps, ComboboxPartProps } from './combobox-props.ts'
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
      onOpenAutoFocus={focusList}
      style={{ width: getPopoverWidthStyle(popoverWidth) }}
      className={cn(
        'flex max-h-(--radix-popover-content-available-height) max-w-[36rem] flex-col overflow-hidden p-0',
        'min-w-[min(36rem,var(--radix-popover-trigger-width))]'
      )}
      {...popoverContentDataAttributes}
    >
      {header && <div className="border-b px-3 py-2 text-small font-medium">{header}</div>}
      <ComboboxList {...props} />
      <ComboboxFooter {...props} />
    </PopoverContent>
  )
}

/** The first control of the panel may be "Back" or "Clear all", which is not what a first key press is meant for. */
function focusList(event: Event) {
  event.preventDefault()
  const panel = event.currentTarget as HTMLElement
  panel.querySelector<HTMLElement>('[cmdk-input], [cmdk-list]')?.focus({ preventScroll: true })
}

function getPopoverWidthStyle(width: ComboboxListProps['popoverWidth'] = 'auto'): string | number {
  return width === 'matchTrigger' ? 'var(--radix-popover-trigger-width)' : width
}

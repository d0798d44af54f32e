/*
 * Decides what stands under the list and draws it, closing the list after a clear. The decision
 * about the clear button is a function of its own because the trigger asks it as well, to hide its
 * clear icon while this button is on offer.
 */
import { translate } from '#packages/i18n/index.ts'
import { CircleX } from 'lucide-react'
import { Button } from '../button/button.tsx'
import { cn } from '../cn.ts'
import type { ComboboxPartProps } from './combobox-props.ts'

/** Whether the list ends with a button that clears the selection. */
export function showsClearFooter({ combobox, footer, hideClearAll, modalPopover, allowClear }: ComboboxPartProps): boolean {
  // A caller's footer rules out the clear button even when `hideFooter` keeps that footer from
  // being drawn.
  if (footer || hideClearAll || !combobox.hasDeselectableValues) return false
  // Outside `multiple` mode the button needs both props, since the trigger shows no clear icon
  // under `modalPopover`.
  return combobox.mode === 'multiple' || Boolean(modalPopover && allowClear)
}

/** What stands under the list: the caller's own footer, or the button that clears the selection. */
export function ComboboxFooter(props: ComboboxPartProps) {
  const { combobox, footer, hideFooter = true, footerClassName } = props
  const close = () => combobox.changeOpen(false)
  if (footer) {
    if (hideFooter) return null
    const tools = { selectedValues: combobox.selectedValues, handleClear: combobox.handleClear, handleClose: close }
    return <div className={cn('border-t bg-overlay', footerClassName)}>{typeof footer === 'function' ? footer(tools) : footer}</div>
  }
  if (!showsClearFooter(props)) return null
  const clearAll = () => {
    combobox.handleClearAll()
    close()
  }
  return (
    <div className="flex justify-end border-t p-1">
      <Button variant="ghost" size="sm" onClick={clearAll} className="text-secondary">
        <CircleX aria-hidden className="opacity-60" />
        {combobox.mode === 'single' ? translate('shared:actions.clear', 'Clear') : translate('pkg-ui:combobox.clearAll', 'Clear all')}
      </Button>
    </div>
  )
}

import type { ComponentProps } from 'react'
import { PopoverContent } from '../popover/popover.tsx'

/** The panel around a calendar. In a window lower than itself it scrolls, so that what stands under the calendar stays within reach. */
export function PickerPanel(props: ComponentProps<typeof PopoverContent>) {
  return (
    <PopoverContent
      // The calendar could take the focus itself, but a dialog around the picker would take it back.
      onOpenAutoFocus={(event) => {
        event.preventDefault()
        const panel = event.currentTarget as HTMLElement
        panel.querySelector<HTMLElement>('[data-slot="calendar-day-button"][tabindex="0"]')?.focus({ preventScroll: true })
      }}
      className="popover-whole w-auto overflow-y-auto p-0"
      {...props}
    />
  )
}

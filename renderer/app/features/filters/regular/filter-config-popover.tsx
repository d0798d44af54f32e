import { useRef, useState, type ReactElement } from 'react'
import { Popover, PopoverContent, PopoverTrigger } from '#packages/ui/index.ts'
import { getFieldHierarchicalLabel } from '../model/filter-field.ts'
import { FieldConditions, type FieldConditionsProps } from './field-conditions.tsx'
import { valueKeys } from './value-keys.ts'

interface FilterConfigPopoverProps extends FieldConditionsProps {
  /** The field's badge. */
  children: ReactElement
  /** Where it is given, the caller holds the open state, and the panel opens with the caret in the value. */
  isOpen?: boolean
  onOpenChange?: (open: boolean) => void
}

/** The panel in which the conditions of one field are edited. */
export function FilterConfigPopover({ children, isOpen, onOpenChange, ...props }: FilterConfigPopoverProps) {
  const { field, fields, onAddToAdvancedFilter } = props
  const [isOwnOpen, setIsOwnOpen] = useState(false)
  const panel = useRef<HTMLDivElement>(null)
  const label = getFieldHierarchicalLabel(fields, field.id, field.label)

  const changeOpen = (opens: boolean) => {
    // Leaving a box hands in what was typed, and that has to come first.
    const focused = document.activeElement
    if (!opens && focused instanceof HTMLElement && panel.current?.contains(focused)) focused.blur()
    if (isOpen === undefined) setIsOwnOpen(opens)
    onOpenChange?.(opens)
  }

  return (
    <Popover open={isOpen ?? isOwnOpen} onOpenChange={changeOpen}>
      <PopoverTrigger asChild>{children}</PopoverTrigger>
      <PopoverContent
        ref={panel}
        aria-label={label}
        align="start"
        className="flex max-h-(--radix-popover-content-available-height) w-120 max-w-[calc(100vw-1rem)] flex-col gap-3 overflow-y-auto p-3 *:shrink-0"
        onOpenAutoFocus={(event) => {
          if (!isOpen) return
          const value = panel.current?.querySelector<HTMLElement>('[data-condition-value] :is(input, button):not(:disabled)')
          if (!value) return void valueKeys.drop()
          event.preventDefault()
          valueKeys.handTo(value)
        }}
        onInteractOutside={(event) => {
          const isClick = event.detail.originalEvent instanceof MouseEvent
          if (!isClick || isInteractionInsideNestedPopover(event)) event.preventDefault()
        }}
      >
        <h3 className="flex items-center gap-2 text-table-cell font-medium">
          {field.icon && <field.icon aria-hidden className="size-4 shrink-0 text-secondary" />}
          {label}
        </h3>
        <FieldConditions
          {...props}
          onAddToAdvancedFilter={
            onAddToAdvancedFilter &&
            ((fieldId) => {
              onAddToAdvancedFilter(fieldId)
              changeOpen(false)
            })
          }
        />
      </PopoverContent>
    </Popover>
  )
}

/** The lists and calendars that open from the panel are drawn outside it. */
export function isInteractionInsideNestedPopover(event: CustomEvent<{ originalEvent: Event }>): boolean {
  const { target } = event.detail.originalEvent
  return target instanceof Element && target.closest('[data-radix-popper-content-wrapper]') !== null
}

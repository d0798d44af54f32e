import { useState, type ChangeEvent } from 'react'
import type { DropdownProps } from 'react-day-picker'
import { cn } from '../cn.ts'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../select/select.tsx'

/** The choice of the calendar's month or year. */
export function CalendarDropdown({ options = [], value, onChange, disabled, className, style, 'aria-label': label }: DropdownProps) {
  const [isOpen, setIsOpen] = useState(false)
  const selected = Array.isArray(value) ? value[0] : value
  // The calendar expects the event of a plain select element, of which it reads the value alone.
  const change = (chosen: string) => onChange?.({ target: { value: chosen } } as ChangeEvent<HTMLSelectElement>)
  return (
    <Select value={String(selected)} onValueChange={change} disabled={disabled} open={isOpen} onOpenChange={setIsOpen}>
      <SelectTrigger
        variant="ghost"
        size="sm"
        aria-label={label}
        style={style}
        className={cn(
          'h-8 w-auto min-w-16 gap-1 rounded-control border border-solid border-input-border-default px-2 text-small',
          'focus-visible:border-focus focus-visible:ring-3 focus-visible:ring-(--border-focus)/50',
          '[&>svg]:size-3.5 [&>svg]:text-secondary [&:not(:hover)>svg]:opacity-0',
          className
        )}
      >
        <SelectValue>{options.find((option) => option.value === Number(selected))?.label}</SelectValue>
      </SelectTrigger>
      <SelectContent>
        {/* There are 150 years, and a closed select draws its items too. That would be most of the work of opening a calendar. */}
        {isOpen &&
          options.map((option) => (
            <SelectItem key={option.value} value={String(option.value)} disabled={option.disabled}>
              {option.label}
            </SelectItem>
          ))}
      </SelectContent>
    </Select>
  )
}

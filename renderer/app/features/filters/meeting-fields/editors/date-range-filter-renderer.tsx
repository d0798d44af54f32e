/*
 * Edits date conditions in one of three ways, chosen by operator: a range with presets, a single
 * day with relative choices, or a plain day picker. A stored value can be a relative date, a range
 * object, a pair of ends or a single date, so the editors first sort out which shape they have and
 * derive label, highlight and calendar from it. Nothing but the open state is kept here; an edit
 * goes to onChange and shows once the new value comes back as a prop. Calendar days pass through
 * toBound on the way out and toTimezoneAwareCalendarDate on the way in, which keeps civil dates
 * and moments apart.
 */
import dayjs from 'dayjs'
import { Check } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { isDateRangeValue, isRelativeDateValue } from '#packages/list-filter/index.ts'
import {
  Calendar,
  cn,
  Command,
  CommandGroup,
  CommandItem,
  CommandList,
  CommandSeparator,
  DatePicker,
  PickerTrigger,
  Popover,
  PopoverContent,
  PopoverTrigger
} from '#packages/ui/index.ts'
import {
  DATE_RANGE_PRESETS,
  formatDateRangeLabel,
  formatDateValueLabel,
  formatRelativeDateLabel,
  type DateRangePreset
} from '../../model/date-labels.ts'
import type { FieldEditorProps } from '../../model/filter-field.ts'
import { areDateRangesEqual, areRelativeDatesEqual, createDateRange, createRelativeDate } from '../../model/relative-dates.ts'
import { getRelativeDateBoundary, supportsRelativeDate, toBound, toTimezoneAwareCalendarDate } from './calendar-days.ts'

/**
 * A fixed value for the Custom entry, so that its highlight does not depend on the translated
 * label.
 */
const CUSTOM_ITEM_VALUE = '__custom__'

interface DateEditorProps extends FieldEditorProps {
  presets?: DateRangePreset[]
  /**
   * Called after a default custom range has been written, not on later picks in the calendar.
   */
  onCustomDateSelect?: () => void
}

/** The editor of a date: a range for "is within", and otherwise one day. */
export function DateRangeFilterRenderer(props: DateEditorProps) {
  const { operator = '' } = props
  // The range test comes first, because the other two editors handle a single day and cannot show
  // two ends.
  if (operator === 'BETWEEN') return <RangeEditor {...props} />
  if (supportsRelativeDate(operator)) return <DayEditor {...props} operator={operator} />
  return <FixedDayPicker {...props} />
}

/** It always writes the start of the day. Which end an operator compares with is decided on the way to the backend. */
function FixedDayPicker({ value, onChange, civilDates = false, disabled, className }: FieldEditorProps) {
  // A cleared day is written as an empty string. A picked day is midnight local time as UTC text,
  // or, for a civil field, the bare date such as 2025-03-10.
  return (
    <DatePicker
      {...{ disabled, className }}
      size="sm"
      clearable
      date={toTimezoneAwareCalendarDate(value, civilDates)}
      setDate={(day) => onChange(day ? toBound(day, 'start', civilDates) : '')}
    />
  )
}

function DayEditor(props: FieldEditorProps & { operator: string }) {
  const { value, onChange, operator, civilDates = false } = props
  const [isOpen, setIsOpen] = useState(false)
  const relative = isRelativeDateValue(value) ? value : undefined
  const day = toTimezoneAwareCalendarDate(value, civilDates)
  // A relative date is shown in words and takes precedence; a fixed day is formatted as a date;
  // with neither, the text is undefined and the placeholder appears.
  const text = relative ? formatRelativeDateLabel(relative) : day && formatDateValueLabel(day)
  // The menu and the day picker share this, so a relative choice, a fixed day and a cleared one
  // all close the popover.
  const choose = (chosen: unknown) => {
    onChange(chosen)
    setIsOpen(false)
  }
  return (
    <DatePopover {...props} {...{ isOpen, setIsOpen, text }} placeholder={translate('desktop:filters.date.select', 'Select date')}>
      <div className="w-56">
        <Menu highlighted={relative && text}>
          <CommandGroup heading={translate('desktop:filters.date.relative', 'Relative date')}>
            {[-1, 0, 1].map((offset) => {
              // The offsets stand for the day before, the current day and the day after. The
              // boundary comes from the operator, so the same entry yields a different value for
              // another operator and is built anew on each render.
              const choice = createRelativeDate('DAY', offset, getRelativeDateBoundary(operator))
              const isChosen = relative !== undefined && areRelativeDatesEqual(relative, choice)
              return <MenuItem key={offset} label={formatRelativeDateLabel(choice)} isChosen={isChosen} onSelect={() => choose(choice)} />
            })}
          </CommandGroup>
        </Menu>
        {/* Inside the menu, Enter on a day of the calendar would choose the highlighted entry. */}
        <div className="flex flex-col gap-1.5 border-t px-3 pt-2.5 pb-3">
          <p className="text-caption text-secondary">{translate('desktop:filters.date.fixed', 'Fixed date')}</p>
          <FixedDayPicker value={value} civilDates={civilDates} onChange={choose} />
        </div>
      </div>
    </DatePopover>
  )
}

function RangeEditor(props: DateEditorProps) {
  const { value, onChange, civilDates = false, presets = DATE_RANGE_PRESETS, onCustomDateSelect } = props
  const [isOpen, setIsOpen] = useState(false)
  const range = isDateRangeValue(value) ? value : undefined
  // Both shapes of a range are brought to a list of two ends. A list of another length, or an
  // unrelated value left by another operator, counts as no range.
  const ends: unknown[] = range ? [range.start, range.end] : Array.isArray(value) && value.length === 2 ? value : []
  // An end that is no date, such as a relative one, becomes undefined and is simply not marked in
  // the calendar.
  const [from, to] = ends.map((end) => toTimezoneAwareCalendarDate(end, civilDates))
  // A preset is recognized by comparing its value with the stored range object, so a pair of ends
  // never matches one.
  const preset = range && presets.find((candidate) => areDateRangesEqual(candidate.value, range))
  // The empty pair ['', ''] has no end that counts, so it is not custom and the calendar stays
  // hidden.
  const isCustom = !preset && ends.some(Boolean)

  // The last day is included in full: 10 to 12 March runs until the end of the 12th, and for a
  // civil field the bounds are just the two dates. The calendar may report a first day without a
  // last one; that day then serves as both ends. The popover stays open, so the range can be
  // extended with the next click.
  const chooseDays = (first: Date, last: Date) =>
    onChange(createDateRange(toBound(first, 'start', civilDates), toBound(last, 'end', civilDates)))
  const choosePreset = (chosen: DateRangePreset) => {
    onChange(chosen.value)
    setIsOpen(false)
  }
  const chooseCustom = () => {
    // Starts with a range from seven days ago through today, eight calendar days in all. The
    // calendar is drawn only for a custom value, so writing one is what brings it up, and the
    // popover is left open for it.
    chooseDays(dayjs().subtract(7, 'day').toDate(), new Date())
    onCustomDateSelect?.()
  }

  return (
    <DatePopover
      {...props}
      {...{ isOpen, setIsOpen }}
      text={getDisplayText(value, civilDates)}
      placeholder={translate('desktop:filters.date.selectRange', 'Select date range')}
    >
      <div className="flex w-44 shrink-0">
        <Menu highlighted={isCustom ? CUSTOM_ITEM_VALUE : preset?.label}>
          <CommandGroup>
            {presets.map((one) => (
              <MenuItem key={one.label} label={one.label} isChosen={one === preset} onSelect={() => choosePreset(one)} />
            ))}
          </CommandGroup>
          <CommandSeparator />
          <CommandGroup>
            <MenuItem
              value={CUSTOM_ITEM_VALUE}
              label={translate('desktop:filters.date.custom', 'Custom')}
              isChosen={isCustom}
              onSelect={chooseCustom}
            />
          </CommandGroup>
        </Menu>
      </div>
      {isCustom && (
        <div className="overflow-y-auto border-l">
          <Calendar
            mode="range"
            numberOfMonths={2}
            showOutsideDays={false}
            selected={{ from, to }}
            defaultMonth={from ?? to}
            onSelect={(days) => days?.from && chooseDays(days.from, days.to ?? days.from)}
            autoFocus
            className="bg-transparent"
          />
        </div>
      )}
    </DatePopover>
  )
}

/** A range in words, also where it is a list of its two ends. */
function getDisplayText(value: unknown, isCivil: boolean): string | undefined {
  // The undefined argument leaves the label function's second parameter at its default, so that
  // the civil flag can be passed as the third.
  if (isDateRangeValue(value)) return formatDateRangeLabel(value, undefined, isCivil)
  // Both ends must be filled in. A half-filled or empty pair gives undefined, which shows the
  // placeholder.
  const isPair = Array.isArray(value) && value.length === 2 && value.every(Boolean)
  return isPair ? formatDateRangeLabel(createDateRange(value[0], value[1]), undefined, isCivil) : undefined
}

interface DatePopoverProps extends Pick<FieldEditorProps, 'disabled' | 'className'> {
  /**
   * Undefined means that no date is set; the trigger then shows the placeholder in a paler color.
   */
  text: string | undefined
  placeholder: string
  isOpen: boolean
  setIsOpen: (open: boolean) => void
  children: ReactNode
}

/**
 * The open state belongs to the editor, which closes the popover after a choice. Being disabled
 * overrides it, so a popover that is open disappears when the field becomes disabled.
 */
function DatePopover({ text, placeholder, isOpen, setIsOpen, disabled, className, children }: DatePopoverProps) {
  return (
    <Popover open={isOpen && !disabled} onOpenChange={setIsOpen}>
      <PopoverTrigger asChild>
        <PickerTrigger size="sm" disabled={disabled} className={cn(className, !text && 'text-secondary')}>
          {text ?? placeholder}
        </PickerTrigger>
      </PopoverTrigger>
      <PopoverContent aria-label={placeholder} align="start" className="flex w-auto popover-whole overflow-hidden p-0">
        {children}
      </PopoverContent>
    </Popover>
  )
}

/**
 * The highlighted text must equal the value of a menu entry. It sets just the starting point for
 * the arrow keys, which then move freely and, with loop, wrap around at the ends. The tabIndex
 * lets the menu itself take the focus.
 */
function Menu({ highlighted, children }: { highlighted: string | undefined; children: ReactNode }) {
  return (
    // There is no search field to take the keys.
    <Command loop defaultValue={highlighted} tabIndex={0} className="h-auto outline-none">
      <CommandList className="max-h-87.5 outline-none">{children}</CommandList>
    </Command>
  )
}

function MenuItem({
  label,
  value = label,
  isChosen,
  onSelect
}: {
  label: string
  /**
   * Identifies the entry within its menu and defaults to the label, so entries that give no value
   * need labels that differ from each other.
   */
  value?: string
  /**
   * Marks the stored choice with a check, independent of the highlight that follows the keys or
   * the pointer.
   */
  isChosen: boolean
  onSelect: () => void
}) {
  return (
    <CommandItem value={value} aria-checked={isChosen} onSelect={onSelect} className="justify-between py-1.5">
      {label}
      {isChosen && <Check aria-hidden />}
    </CommandItem>
  )
}

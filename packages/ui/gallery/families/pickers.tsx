/*
 * Renders the gallery section for controls that choose a value: comboboxes, free-text lists, date
 * and time pickers and calendars, grouped under titled `Specimen` blocks. The option lists at
 * module level are shared by several examples, so an edit to one shows in each example that uses
 * it. Comboboxes with a `defaultValue` leave the choice to the control, while `Tags` and `Dates`
 * keep state here and pass it down with a setter. `Dates` is rendered twice, on the page and in
 * the dialog, and the two instances share no state.
 */
import { Building2, CalendarDays, User } from 'lucide-react'
import { useState } from 'react'
import {
  Button,
  Calendar,
  Combobox,
  DatePicker,
  DateRangePicker,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogTitle,
  DialogTrigger,
  MultiInput,
  TimePicker,
  type ComboboxOption,
  type ComboboxValue,
  type DateRangeValue
} from '../../index.ts'
import { Specimen } from '../specimen.tsx'

/**
 * The `value` strings are what the `defaultValue` arrays below refer to, so a renamed value has to
 * be renamed there too. The disabled `legal` and the hidden `paused` are also preselected in
 * examples below, which shows how a chosen option looks when it can't be picked from the list.
 */
const stages: ComboboxOption[] = [
  { value: 'new', label: 'New' },
  { value: 'qualified', label: 'Qualified' },
  { value: 'proposal', label: 'Proposal sent' },
  { value: 'legal', label: 'With their legal department', disabled: true },
  { value: 'won', label: 'Won' },
  { value: 'lost', label: 'Lost' },
  { value: 'paused', label: 'Paused', hidden: true }
]
/**
 * `asOption` is a function declaration and therefore hoisted, so it can be called here while the
 * module loads; as a `const` arrow further down it would throw. The city values come out in lower
 * case: "Berlin" is selected below as `berlin`.
 */
const regions: ComboboxOption[] = [
  { value: 'europe', label: 'Europe', options: ['Berlin', 'Lisbon', 'Oslo'].map(asOption) },
  { value: 'asia', label: 'Asia', options: ['Osaka', 'Seoul', 'Singapore', 'Taipei'].map(asOption) }
]
/**
 * Nests up to three levels: `account`, then `account.owner`, then its three entries. Those
 * innermost ones come from `asOption` and so have plain values such as `e-mail`, without the
 * dotted path of the levels above.
 */
const fields: ComboboxOption[] = [
  { value: 'title', label: 'Title', icon: CalendarDays },
  {
    value: 'account',
    label: 'Account',
    icon: Building2,
    children: [
      { value: 'account.name', label: 'Name' },
      { value: 'account.owner', label: 'Owner', icon: User, children: ['Name', 'E-mail', 'Team'].map(asOption) }
    ]
  },
  { value: 'attendee', label: 'Attendee', icon: User, children: [{ value: 'attendee.email', label: 'E-mail' }] }
]

/**
 * Derives the value from the label, so labels in one list have to differ in more than their case:
 * "Oslo" and "oslo" would both get the value `oslo`.
 */
function asOption(label: string): ComboboxOption {
  return { value: label.toLowerCase(), label }
}

/**
 * Holds no state itself. Months in `new Date(2026, 4, 12)` count from zero, so this is 12 May
 * 2026. `today` is passed in explicitly, so the calendars look the same on whatever day the page
 * is opened. In the range example, today (the 12th) falls inside the selected 6th to 19th, and the
 * days after the 27th are disabled.
 */
export default function Pickers() {
  return (
    <>
      <Specimen title="Combobox, one value" className="grid max-w-96 gap-3">
        <Combobox mode="single" label="Stage" options={stages} defaultValue={['proposal']} allowClear />
        <Combobox mode="single" aria-label="Field" options={fields} placeholder="Choose a field" popoverWidth={320} />
        <Combobox
          mode="single"
          aria-label="City"
          options={regions}
          placeholder="Choose a city"
          popoverWidth="matchTrigger"
          scrollShadow="both"
        />
        <Combobox mode="single" aria-label="Loading" loading placeholder="Loading" />
        <Combobox
          mode="single"
          aria-label="Disabled"
          disabled
          options={stages}
          defaultValue={['won']}
          triggerTooltip="Only its owner can change the stage"
        />
      </Specimen>
      <Specimen title="Several values" className="grid max-w-96 gap-3">
        <Combobox options={stages} defaultValue={['new', 'paused', 'won']} allowClear aria-label="Stages" />
        <Combobox options={regions} defaultValue={['berlin', 'lisbon', 'oslo', 'seoul', 'taipei']} maxCount={2} aria-label="Cities" />
        <Combobox options={stages} defaultValue={['legal', 'new']} label="Stages" useLabelAsButtonText />
        <Combobox
          options={stages}
          placeholder="Stages that can be deleted"
          aria-label="Own stages"
          header="Stages of your team"
          onOptionDelete={() => {}}
        />
        <Tags />
      </Specimen>
      <Specimen title="Trigger looks">
        {(['default', 'secondary', 'destructive', 'ghost'] as const).map((variant) => (
          <div key={variant} className="w-40">
            <Combobox mode="single" variant={variant} options={stages} defaultValue={['won']} aria-label={variant} />
          </div>
        ))}
      </Specimen>
      <Specimen title="Free texts" className="grid max-w-96 gap-3">
        <MultiInput placeholder="Enter names..." />
        <MultiInput value={['Northwind', 'Contoso', 'Initech', 'Umbrella', 'Acme', 'Globex', 'Hooli']} countBadgeText="names" />
        <MultiInput value={['Northwind']} disabled />
      </Specimen>
      <Specimen title="Dates" className="grid max-w-80 gap-3">
        <Dates />
      </Specimen>
      <Specimen title="In a dialog">
        <Dialog>
          <DialogTrigger asChild>
            <Button variant="outline">Plan a meeting</Button>
          </DialogTrigger>
          <DialogContent className="max-w-sm">
            <DialogTitle>Plan a meeting</DialogTitle>
            <DialogDescription>Lists and calendars open over a dialog, too.</DialogDescription>
            <Combobox options={regions} label="Offices" popoverWidth="matchTrigger" />
            <Dates />
          </DialogContent>
        </Dialog>
      </Specimen>
      <Specimen title="Calendar">
        <div className="rounded-container border">
          <Calendar mode="single" selected={new Date(2026, 4, 12)} defaultMonth={new Date(2026, 4)} today={new Date(2026, 4, 20)} />
        </div>
        <div className="rounded-container border">
          <Calendar
            mode="range"
            captionLayout="dropdown"
            selected={{ from: new Date(2026, 4, 6), to: new Date(2026, 4, 19) }}
            defaultMonth={new Date(2026, 4)}
            today={new Date(2026, 4, 12)}
            disabled={{ after: new Date(2026, 4, 27) }}
          />
        </div>
      </Specimen>
    </>
  )
}

/**
 * Holds the chosen words itself because the options depend on them: a word that the user creates
 * has to be among the options at the next render.
 */
function Tags() {
  const [words, setWords] = useState<ComboboxValue[]>(['onboarding'])
  // The `Set` drops words that are listed already and keeps the first position. At the start,
  // `pricing`, `onboarding` and the chosen `onboarding` give two options, not three.
  return (
    <Combobox
      mode="tags"
      allowCreate
      aria-label="Words"
      options={[...new Set(['pricing', 'onboarding', ...words.map(String)])].map(asOption)}
      value={words}
      onValueChange={setWords}
    />
  )
}

function Dates() {
  // Shared by the first two date pickers, so a day picked in one shows in the other. It starts as
  // undefined, which is no date.
  const [date, setDate] = useState<Date>()
  // Shared by the picker with a time and by the `TimePicker`. The trailing `Z` makes it UTC: 13:30
  // is 09:30 in New York, which is four hours behind in May.
  const [moment, setMoment] = useState<string | undefined>('2026-05-12T13:30:00.000Z')
  const [range, setRange] = useState<DateRangeValue>([])
  return (
    <>
      <DatePicker date={date} setDate={setDate} clearable />
      <DatePicker date={date} setDate={setDate} size="sm" />
      <DatePicker showTime timezone="America/New_York" dateTimeValue={moment} onDateTimeChange={setMoment} clearable />
      <DateRangePicker value={range} onChange={setRange} />
      <TimePicker value={moment} onChange={setMoment} aria-label="Time" />
    </>
  )
}

/*
 * Shows the filter and sort controls with a made-up set of deal fields. The advanced filter
 * appears twice with the same `example`, once editable and once read-only, and its changes and
 * those of the sorter go to a handler that drops them. The toolbar is the live part:
 * `WholeToolbar` holds its state and hands each value down together with its setter. Fields, sort
 * fields and options are shared constants, so the specimens refer to the same ids.
 */
import { Briefcase, Calendar, Hash, List, SquareCheck, Tags, Text } from 'lucide-react'
import { useState } from 'react'
import { Specimen } from '#packages/ui/gallery/specimen.tsx'
import { AdvancedFilter } from '../../../features/filters/advanced/advanced-filter.tsx'
import { createEmptyFilter, type AdvancedFilterValue } from '../../../features/filters/model/filter-groups.ts'
import { createEmptyCondition } from '../../../features/filters/model/condition.ts'
import type { FieldNode } from '../../../features/filters/model/filter-field.ts'
import { createEmptyRegularFilter } from '../../../features/filters/model/regular-filter.ts'
import type { SortField, SortFieldDefinition } from '../../../features/filters/model/sort-order.ts'
import { RegularFilterProvider } from '../../../features/filters/regular/regular-filter-provider.tsx'
import { SorterContent } from '../../../features/filters/sorter/sorter-content.tsx'
import { ListViewToolbar } from '../../../features/filters/toolbar/list-view-toolbar.tsx'

/**
 * The value is the label in lower case: "This month" becomes "this month". Preset values
 * elsewhere, such as "pilot", "care" or "mine", have to be written that way to match an option.
 */
const options = (...labels: string[]) => labels.map((label) => ({ value: label.toLowerCase(), label }))

/**
 * One field of each type, with the multiselect inside a group so that nesting is shown too. The
 * ids are what the conditions in `example` refer to.
 */
const fields: FieldNode[] = [
  { id: 'name', label: 'Name', type: 'text', icon: Text },
  { id: 'amount', label: 'Amount', type: 'number', icon: Hash, min: 0, suffix: '€' },
  { id: 'closes', label: 'Closes on', type: 'date', icon: Calendar },
  { id: 'won', label: 'Won', type: 'boolean', icon: SquareCheck },
  { id: 'stage', label: 'Stage', type: 'select', icon: List, options: options('Demo', 'Pilot', 'Proposal') },
  {
    id: 'account',
    label: 'Account',
    type: 'group',
    icon: Briefcase,
    children: [
      { id: 'tags', label: 'Tags', type: 'multiselect', icon: Tags, allowCreate: true, options: options('Logistics', 'Care', 'Food') }
    ]
  }
]

const sortFields: SortFieldDefinition[] = [
  { id: 'name', label: 'Name', type: 'field', icon: Text },
  { id: 'amount', label: 'Amount', type: 'field', icon: Hash },
  {
    id: 'account',
    label: 'Account',
    type: 'group',
    icon: Briefcase,
    children: [{ id: 'size', label: 'Employees', type: 'field', icon: Hash }]
  }
]

/**
 * An entry has an id of its own beside the `fieldId` it sorts by. The second one points at "size",
 * which stands inside the "Account" group of `sortFields` and not at the top level.
 */
const sortOrder: SortField[] = [
  { id: 'first', fieldId: 'amount', fieldLabel: 'Amount', direction: 'desc', icon: Hash },
  { id: 'second', fieldId: 'size', fieldLabel: 'Employees', direction: 'asc', icon: Hash }
]

/**
 * Three kinds of element in one value: a single condition (amount above 20000), a group joined by
 * OR (stage is "pilot", or a condition on the tags "care" and "food"), and a text condition for
 * which no field is chosen yet. The spread comes first each time, so that the given value replaces
 * the empty one.
 */
const example: AdvancedFilterValue = {
  ...createEmptyFilter(),
  elements: [
    { ...createEmptyCondition('number', 'amount', 'is_greater_than'), value: 20_000 },
    {
      type: 'group',
      id: 'either',
      operator: 'OR',
      conditions: [
        { ...createEmptyCondition('select', 'stage'), value: 'pilot' },
        { ...createEmptyCondition('multiselect', 'tags'), value: ['care', 'food'] }
      ]
    },
    createEmptyCondition('text')
  ]
}

const ignore = () => {}

export default function Filters() {
  return (
    <>
      <Specimen title="List toolbar" className="block">
        <WholeToolbar />
      </Specimen>
      <Specimen title="Advanced filter" className="block">
        <AdvancedFilter fields={fields} value={example} onChange={ignore} maxGroups={2} />
      </Specimen>
      <Specimen title="Read-only" className="block">
        <AdvancedFilter fields={fields} value={example} onChange={ignore} title="" readOnly />
      </Specimen>
      <Specimen title="Sorter" className="block max-w-120">
        <SorterContent fields={sortFields} value={sortOrder} onChange={ignore} />
      </Specimen>
    </>
  )
}

function WholeToolbar() {
  // The function itself is passed, not its result, so React calls it for the first render only.
  const [filter, setFilter] = useState(createEmptyRegularFilter)
  const [advanced, setAdvanced] = useState(createEmptyFilter)
  const [isAdvancedOpen, setIsAdvancedOpen] = useState(false)
  const [sort, setSort] = useState<SortField[]>([])
  const [period, setPeriod] = useState('this month')
  const [owner, setOwner] = useState('mine')
  // Appends the simple filter's elements to the advanced ones and then empties the simple filter.
  // With two advanced and three simple elements it leaves five and none, after which
  // `hasSimpleFilters` is false.
  const moveAll = () => {
    // Existing elements stay in front, and each moved one is copied with a fresh id, which has to
    // follow the spread to replace the old one.
    setAdvanced({
      ...advanced,
      elements: [...advanced.elements, ...filter.elements.map((group) => ({ ...group, id: crypto.randomUUID() }))]
    })
    // Both updates read the `filter` of this render, so emptying it here can't take anything from
    // the move above.
    setFilter(createEmptyRegularFilter())
  }
  return (
    <RegularFilterProvider fields={fields} value={filter} onChange={setFilter}>
      <ListViewToolbar
        searchProps={{ deferUpdates: true, placeholder: 'Search deals', onChange: ignore }}
        filterProps={{
          onAddAdvancedFilter: () => setIsAdvancedOpen(true),
          advanced: {
            fields,
            value: advanced,
            onChange: setAdvanced,
            open: isAdvancedOpen,
            onOpenChange: setIsAdvancedOpen,
            hasSimpleFilters: filter.elements.length > 0,
            onMoveAllSimpleFilters: moveAll,
            syncValueWhileOpen: true
          }
        }}
        quickFilters={{
          datePicker: { options: options('This week', 'This month', 'This year'), value: period, onChange: setPeriod },
          select: { options: options('Mine', 'All'), value: owner, onChange: setOwner, ariaLabel: 'Owner' }
        }}
        sortProps={{ fields: sortFields, value: sort, onChange: setSort }}
      />
    </RegularFilterProvider>
  )
}

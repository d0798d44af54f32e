/*
 * Checks which entries listOptions returns, and in which order, for searches, pinned values and
 * new options. Each case names only the settings it changes, and the result is flattened into one
 * string so that a whole list can be compared at a glance.
 */
import { expect, it } from 'vitest'
import type { ComboboxOption } from './combobox-option.ts'
import { listOptions, type ListOptions } from './listed-options.ts'

/**
 * Covers each kind of entry: a plain option with extra search text, a group with a hidden member,
 * a hidden option, and a nested option whose child must not be listed on this level.
 */
const options: ComboboxOption[] = [
  { value: 'stage', label: 'Stage', searchText: 'pipeline' },
  {
    value: 'owner',
    label: 'Owner fields',
    options: [
      { value: 'owner.name', label: 'Name' },
      { value: 'owner.email', label: 'E-mail' },
      { value: 'owner.old', label: 'Old name', hidden: true }
    ]
  },
  { value: 'gone', label: 'Gone', hidden: true },
  { value: 'account', label: 'Account', children: [{ value: 'account.name', label: 'Name' }] }
]
/**
 * A group is written as its value with its members in brackets. The nested account stands alone,
 * and the hidden entries are missing.
 */
const all = 'stage owner[owner.name owner.email] account'

// In the last case "a" is not in the heading "Owner fields", but Name and E-mail both contain it,
// so the group stays complete through its members. The pinned account stays last there, because
// pinning counts only without a search.
it.each<[title: string, asked: Partial<ListOptions>, listed: string]>([
  ['all that is not hidden', {}, all],
  ['all for blanks', { search: '  ' }, all],
  ['a group as a whole if its heading matches', { search: 'OWN' }, 'owner[owner.name owner.email]'],
  ['of any other group only what matches, and nothing further down', { search: 'name ' }, 'owner[owner.name]'],
  ['what matches by its search text', { search: 'stage pipe' }, 'stage'],
  ['nothing for a text that matches nothing', { search: 'x' }, ''],
  ['such a text as a new option where one may be created', { search: ' New one ', canCreate: true }, 'New one'],
  ['no new option while something matches', { search: 'stag', canCreate: true }, 'stage'],
  ['everything where the search is not its own', { search: 'x', isFiltering: false, canCreate: true }, all],
  [
    'pinned values first, but not out of their group',
    { pinnedValues: ['account', 'owner.email'] },
    'account stage owner[owner.name owner.email]'
  ],
  ['matches in their own order', { search: 'a', pinnedValues: ['account'] }, 'stage owner[owner.name owner.email] account']
])('lists %s', (_title, asked, listed) => {
  // The case is spread last, so that it overrides these defaults.
  const entries = listOptions(options, { search: '', isFiltering: true, canCreate: false, pinnedValues: [], ...asked })
  const names = entries.map(({ value, options: grouped }) => (grouped ? `${value}[${grouped.map((one) => one.value).join(' ')}]` : value))
  expect(names.join(' ')).toBe(listed)
})

/*
 * Checks the helpers that copy, search, count, order and extend a tree of options, and how their
 * paths work with resolveLevel. Two kinds of container matter throughout: a group lists its
 * options on the same level, while the children of a nested option form a level of their own. The
 * cases share one tree, which the helpers must leave unchanged.
 */
import { describe, expect, it } from 'vitest'
import type { ComboboxOption, ComboboxValue } from './combobox-option.ts'
import { resolveLevel } from './navigation.ts'
import {
  addOption,
  buildOptionOrderIndex,
  findNavigationPathToValue,
  findSelectedOptionInChildrenRecursively,
  groupContainsSelectedValue,
  nestedLeafCount,
  ownOptions
} from './option-tree.ts'

/**
 * The label differs from the value, which shows that parentPath holds labels while navigation
 * paths hold values.
 */
const option = (value: ComboboxValue, more: Partial<ComboboxOption> = {}): ComboboxOption => ({ value, label: `The ${value}`, ...more })

/**
 * Has a group at the top, another one two levels down, and a nested option without children.
 */
const fields = [
  option('title'),
  option('dates', { options: [option('start'), option('end')] }),
  option('account', {
    children: [
      option('name'),
      option('owner', { children: [option('email'), option('teams', { options: [option('team')] })] }),
      option('empty', { children: [] })
    ]
  })
]

describe('a tree of options', () => {
  it('is copied, so that a caller may hand over frozen records', () => {
    const Icon = () => null
    const child = Object.freeze(option('name', { icon: Icon }))
    const options = Object.freeze([Object.freeze(option('account', { children: Object.freeze([child]) as ComboboxOption[] }))])
    const [account] = ownOptions(options as ComboboxOption[])
    expect(account?.children?.[0]).toEqual({ ...child, parentPath: ['The account'] })
    // The path is written to the copy only. The caller's record stays as it was.
    expect(child.parentPath).toBeUndefined()
    // An icon is a function, so it has to be passed on as it is. A structured clone would throw on
    // it.
    expect(account?.children?.[0]?.icon).toBe(Icon)
  })

  // Members of a group carry no path, not even team, whose group lies below two nested options.
  it.each([
    ['title', undefined],
    ['start', undefined],
    ['name', ['The account']],
    ['email', ['The account', 'The owner']],
    ['team', undefined]
  ])('tells %s which nested options lead to it', (value, path) => {
    expect(findSelectedOptionInChildrenRecursively(ownOptions(fields), value)?.parentPath).toEqual(path)
  })

  // Groups are not steps on the way: team is reached through account and owner, and teams is left
  // out. An empty path means that the value stands directly in the top list.
  it.each<[ComboboxValue, ComboboxValue[] | undefined]>([
    ['title', []],
    ['name', ['account']],
    ['email', ['account', 'owner']],
    ['team', ['account', 'owner']],
    ['start', undefined],
    ['nowhere', undefined]
  ])('knows the way to the list with %s', (value, path) => {
    expect(findNavigationPathToValue(fields, value)).toEqual(path)
    // A missing path falls back to the top list. That is where start is found, inside its group,
    // and where nowhere is not.
    const listed = resolveLevel(fields, path ?? []).currentOptions
    expect(findSelectedOptionInChildrenRecursively(listed, value)?.value).toBe(value === 'nowhere' ? undefined : value)
  })

  it('stops on a way whose options are gone', () => {
    // The owner does exist in account, but nothing after the missing step is followed.
    expect(resolveLevel(fields, ['account', 'gone', 'owner']).parents.map(({ value }) => value)).toEqual(['account'])
  })

  it('counts and orders what can be chosen', () => {
    expect(nestedLeafCount(fields)).toBe(4)
    // Nested options have a place in the order, even the empty one, while the groups dates and
    // teams have none.
    expect([...buildOptionOrderIndex(fields).keys()]).toEqual([
      'title',
      'start',
      'end',
      'account',
      'name',
      'owner',
      'email',
      'team',
      'empty'
    ])
    // A repeated value keeps its first place, so the second b does not move it behind a.
    expect(buildOptionOrderIndex([option('b'), option('a'), option('b')])).toEqual(
      new Map([
        ['b', 0],
        ['a', 1]
      ])
    )
  })

  it('sees a selected value at any depth below a nested option, and only there', () => {
    const [, , account] = fields
    expect(groupContainsSelectedValue(account!, ['team'])).toBe(true)
    // Neither the nested option's own value nor one beside it counts.
    expect(groupContainsSelectedValue(account!, ['account', 'title'])).toBe(false)
  })

  it('takes a new option into the list that is open', () => {
    // The path has the form that findNavigationPathToValue returns, so the same path leads back to
    // the new option.
    const grown = addOption(fields, ['account', 'owner'], option('phone'))
    expect(findNavigationPathToValue(grown, 'phone')).toEqual(['account', 'owner'])
    // The original tree must not have gained the option, as addOption returns a grown one.
    expect(findNavigationPathToValue(fields, 'phone')).toBeUndefined()
  })
})

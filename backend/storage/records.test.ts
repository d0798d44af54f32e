/*
 * Checks, in memory, that the groups built by the first lookup on a field follow later puts,
 * changes and deletes.
 */
import { expect, it } from 'vitest'
import { Records } from './records.ts'

it('finds the records that have a value in a field, also after changes', async () => {
  const updates = (await Records.open()).of('note_update')
  const add = (id: string, view_id: string) => updates.put({ id, view_id, update: '' })
  const idsOf = (viewId: string) => updates.having('view_id', viewId).map(({ id }) => id)
  add('a', 'one')
  add('b', 'two')
  expect([idsOf('one'), idsOf('two'), idsOf('three')]).toEqual([['a'], ['b'], []])
  add('c', 'one')
  add('d', 'one')
  updates.change('a', { view_id: 'two' })
  updates.change('d', { update: 'changed' })
  updates.delete('c')
  // A group keeps the order in which rows joined it, so "a", moved here from "one", comes after
  // "b".
  expect([idsOf('one'), idsOf('two')]).toEqual([['d'], ['b', 'a']])
  expect(updates.having('view_id', 'one')).toEqual([{ id: 'd', view_id: 'one', update: 'changed' }])
})

/*
 * Checks the path from a backend view to what the page shows, and how the answer to a review is
 * read. Most cases build small views with the helpers and compare only the parts that matter.
 * Several put in words like "novel", "shred" or "money" to pin down what happens to values outside
 * the vocabulary.
 */
import { expect, it } from 'vitest'
import { anAgent, anItem, aSlot, aView } from '../test-support/views.ts'
import { interpretActionResult, replaceViewItem } from './item-review.ts'
import { fieldView, itemView } from './item-view.ts'
import { selectLiveInsightAgentsView } from './page-model.ts'

const agentsOf = (...agents: ReturnType<typeof anAgent>[]) => selectLiveInsightAgentsView(aView(1, 'running', agents))?.agents
const ids = (...names: string[]) => names.map((id) => ({ id }))

it('gives a slot the state of its strongest and newest item, and counts what is settled', () => {
  // "novel" is read as "inferred", which ranks between the other two: hence i3 before i2 in slot
  // a. The newer i1 comes before i0 at equal rank.
  const states = ['confirmed', 'confirmed', 'declined', 'novel']
  const many = states.map((state, index) => anItem(`i${index}`, { state, entry: index + 1 }))
  const slots = [aSlot('a', many), aSlot('b', many.slice(2)), aSlot('c', []), aSlot('d', many, { has_states: false })]
  // The "mosaic" agent drops out for its unknown layout. Slot d has no states, so three slots are
  // tracked, the missing one included, and only a is settled.
  expect(agentsOf(anAgent('mosaic', slots), anAgent('checklist', slots))).toMatchObject([
    {
      trackedCount: 3,
      settledCount: 1,
      slots: [{ state: 'confirmed', items: ids('i1', 'i0', 'i3', 'i2') }, { state: 'inferred' }, { state: 'missing' }, { state: null }]
    }
  ])
})

it('orders a feed by time, entry and slot, and groups it by review', () => {
  // "undated" has a time that can't be parsed and sorts last. Its unknown review status counts as
  // open, which makes it the latest open item.
  const first = [anItem('undated', { created_at: '?', review_status: 'novel' }), anItem('third', { entry: 2 }), anItem('first')]
  const second = [anItem('second', { review_status: 'dismissed' }), anItem('early', { entry: 9, created_at: '2025-01-01T00:00:00Z' })]
  expect(agentsOf(anAgent('feed', [aSlot('a', first), aSlot('b', second)]))).toMatchObject([
    { items: ids('early', 'first', 'second', 'third', 'undated'), dismissed: ids('second'), latestOpen: { id: 'undated' } }
  ])
})

// Of several answers the later one counts: true and then "Not agreed" gives false. Zero and false
// are values like others and must not be lost as empty.
it.each([
  ['agreement[]', ['YES', ' if legal agrees ', ''], { agreed: true, values: ['if legal agrees'], isList: true }],
  ['agreement', [true, 'Not agreed'], { agreed: false, values: [] }],
  ['money', [0, false, 'yes'], { kind: 'text', agreed: null, values: ['0', 'false', 'yes'] }]
])('reads a field of type %s with %j', (type, value, expected) => {
  expect(fieldView({ key: 'k', name: 'K', type }, value)).toMatchObject(expected)
})

it('shows undeclared fields, each quote once, and only known actions, to those who may edit', () => {
  const slot = aSlot('a', [], { fields: [{ key: 'declared', name: 'Declared', type: 'text' }] })
  // Once trimmed, the first two quotes are the same. The third lacks a time and stays apart, and
  // the blank one goes.
  const item = anItem('i', {
    fields: [{ key: 'own', name: 'Own', type: 'person', value: 'Ada' }],
    evidence: [{ quote: 'Yes', end_ms: 1 }, { quote: ' Yes ', end_ms: 1 }, { quote: 'Yes' }, { quote: ' ' }],
    actions: ['dismiss', 'shred', 'dismiss']
  })
  expect(itemView(slot, 0, item, true)).toMatchObject({
    fields: [{ values: [] }, { label: 'Own', values: ['Ada'] }],
    quotes: [{ endMs: 1 }, { endMs: null }],
    actions: ['dismiss']
  })
  expect(itemView(slot, 0, item, false).actions).toEqual([])
})

// A conflict counts as applied if the item already has the status that was asked for. Without an
// item, or with an unknown error, the review has failed.
it.each([
  ['version_conflict', 'resolved', 'applied'],
  ['invalid_transition', 'dismissed', 'changed'],
  ['version_conflict', null, 'failed'],
  ['novel', 'resolved', 'failed']
])('calls a "resolve" that meets %s with an item that is %s %s', (error, review_status, kind) => {
  const item = review_status === null ? null : anItem('i', { review_status })
  expect(interpretActionResult({ ok: false, error, item }, 'resolve').kind).toBe(kind)
})

it('keeps an item that is newer than the answered one', () => {
  const view = aView(1, 'running', [anAgent('feed', [aSlot('a', [anItem('i', { version: 3 })])])])
  // The very same object must come back, not merely an equal one.
  expect(replaceViewItem(view, anItem('i', { version: 2 }))).toBe(view)
})

/*
 * Checks that marking the same signature twice keeps the very same state object, and that an item
 * never seen before does not count as changed, whatever its content.
 */
import { expect, it } from 'vitest'
import { isChangedSinceSeen, useAgentItemSeenStore } from './agent-item-seen-store.ts'

it('calls an item changed only when it was seen with other content', () => {
  useAgentItemSeenStore.getState().markSeen({ a: 'one' })
  const before = useAgentItemSeenStore.getState()
  before.markSeen({ a: 'one' })
  expect(useAgentItemSeenStore.getState()).toBe(before)
  const isChanged = (itemId: string, contentSignature: string) => isChangedSinceSeen({ itemId, contentSignature, seen: before.seen })
  expect([isChanged('a', 'one'), isChanged('a', 'two'), isChanged('b', 'two')]).toEqual([false, true, false])
})

import { expect, it, onTestFinished, vi } from 'vitest'
import { TtlMap } from './ttl-map.ts'

it('forgets keys after their time, and the oldest one when there are too many', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const map = new TtlMap({ max: 2, ttl: 1000 })
  const known = () => ['a', 'b', 'c'].filter((key) => map.has(key))
  for (const key of ['a', 'b']) map.set(key)
  vi.advanceTimersByTime(600)
  map.set('b')
  expect(known()).toEqual(['a', 'b'])
  map.set('c')
  expect(known()).toEqual(['b', 'c'])
  vi.advanceTimersByTime(1000)
  expect(known()).toEqual(['b', 'c'])
  vi.advanceTimersByTime(1)
  expect(known()).toEqual([])
})

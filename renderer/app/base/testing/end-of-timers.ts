import { afterAll } from 'vitest'

// What a page leaves behind, as a toast on its way out does, would find no window any more when its test file has ended.
const timers = new Set<NodeJS.Timeout>()
const { setTimeout } = globalThis
globalThis.setTimeout = Object.assign((...args: Parameters<typeof setTimeout>) => {
  const timer = setTimeout(...args)
  timers.add(timer)
  return timer
}, setTimeout)
afterAll(() => timers.forEach((timer) => clearTimeout(timer)))

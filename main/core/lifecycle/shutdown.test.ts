import { expect, it, vi } from 'vitest'
import { completeShutdownCleanup } from './shutdown.ts'

it('ends every service although some fail, and is complete although the last log lines are lost', async () => {
  const order: string[] = []
  const slow = async (): Promise<void> => {
    await new Promise((resolve) => setTimeout(resolve, 10))
    order.push('slow')
  }
  const onComplete = vi.fn(() => order.push('complete'))
  const outcome = completeShutdownCleanup({
    cleanupTasks: [
      () => {
        throw new Error('fails at once')
      },
      () => Promise.reject(new Error('fails later')),
      slow,
      () => void order.push('quick')
    ],
    flushLogs: () => {
      order.push('flush')
      return Promise.reject(new Error('no network'))
    },
    onComplete
  })
  await expect(outcome).rejects.toThrow('no network')
  expect(order).toEqual(['quick', 'slow', 'flush', 'complete'])
})

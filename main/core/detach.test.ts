import { expect, it, vi } from 'vitest'
import { detach } from './detach.ts'
import { mainLogFile } from './log/main-log.ts'

it('logs the failure of a promise that nobody awaits', async () => {
  const write = vi.fn<(line: string) => void>()
  mainLogFile.attach({ write, close() {} })
  detach(Promise.resolve(), 'do nothing')
  detach(Promise.reject(new Error('disk full')), 'resume the import')
  await vi.waitFor(() => expect(write).toHaveBeenCalledOnce())
  expect(write.mock.lastCall?.[0]).toContain(' ERROR Failed to resume the import: Error: disk full\\n')
})

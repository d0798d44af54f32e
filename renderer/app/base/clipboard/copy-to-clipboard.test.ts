/*
 * Makes the browser's clipboard refuse formatted text, then plain text too, and checks which error
 * reaches the caller and whether a toast shows.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { toast } from '#packages/ui/index.ts'
import { copyToClipboard } from './copy-to-clipboard.ts'

vi.mock('#packages/ui/index.ts', () => ({ toast: vi.fn() }))
afterEach(() => vi.clearAllMocks())

it('falls back to plain text, and tells of a failure only when that fails too', async () => {
  const refusal = new Error('No formatted text')
  vi.spyOn(navigator.clipboard, 'write').mockRejectedValue(refusal)
  const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  await copyToClipboard('Hi', { html: '<b>Hi</b>', itemName: 'Summary' })
  expect(writeText).toHaveBeenCalledWith('Hi')
  expect(toast).not.toHaveBeenCalled()

  writeText.mockRejectedValue(new Error('No text either'))
  // The caller gets the first error, not the one from the fallback.
  await expect(copyToClipboard('Hi', { html: '<b>Hi</b>', itemName: 'Summary' })).rejects.toBe(refusal)
  await expect(copyToClipboard('Hi')).rejects.toThrow('No text either')
  // Of the two failed calls, only the one with an itemName raises a toast, with that name in lower
  // case.
  expect(toast).toHaveBeenCalledExactlyOnceWith({ variant: 'destructive', description: 'Failed to copy summary' })
})

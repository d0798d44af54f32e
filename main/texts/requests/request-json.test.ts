/*
 * Checks through the history import client that a timed-out batch is not sent again once the
 * account has changed or the import was stopped. The mocked fetch makes that change itself and
 * then times out, so it falls between the first attempt and a possible second.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { fetchDesktopApi } from '../../core/session/fetch-desktop-api.ts'
import { currentAccount } from '../account.ts'
import { HttpHistoryImportSessionClient } from '../history/history-import-client.ts'

vi.mock('../../core/session/fetch-desktop-api.ts')
vi.mock('../account.ts')

beforeEach(() => void vi.resetAllMocks())

it.each([
  ['another account has signed in', () => vi.mocked(currentAccount).mockReturnValue('acme.ben'), 'No auth session'],
  ['its import was stopped', (disposal: AbortController) => disposal.abort(), 'submit_history_batch was withdrawn']
])('does not send a batch that timed out again when %s', async (_, meanwhile, message) => {
  const disposal = new AbortController()
  const client = new HttpHistoryImportSessionClient(disposal.signal)
  // Set before the batch is submitted, because requestJson notes the account at its start and
  // compares it later.
  vi.mocked(currentAccount).mockReturnValue('acme.ann')
  vi.mocked(fetchDesktopApi).mockImplementation(() => {
    meanwhile(disposal)
    return Promise.reject(new DOMException('Too late', 'TimeoutError'))
  })
  // The batch's own signal is never aborted, so the withdrawal can only come from the client's
  // disposal signal.
  const submitted = client.submitBatch(
    { connectionId: 'mac', importId: 'import' },
    { batchSequence: 1, leaseGeneration: 1, messages: [], signal: new AbortController().signal }
  )
  await expect(submitted).rejects.toThrow(message)
  expect(fetchDesktopApi).toHaveBeenCalledOnce()
})

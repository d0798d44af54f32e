import { beforeEach, expect, it } from 'vitest'
import type { HistoryImportRecord, HistoryImportSessionState } from '#shared/texts/history-import.ts'
import { HistoryImportApiError } from '../requests/api-errors.ts'
import type { SourceMessage } from '../requests/wire-message.ts'
import type { CreateImportArguments } from './history-import-client.ts'
import { ImportOrchestrator, type ImportClient } from './import-orchestrator.ts'

const CREATE = { connectionId: 'mac', leaseGeneration: 1 } as CreateImportArguments

let record: HistoryImportRecord
let requests: string[]
let states: HistoryImportSessionState[]
/** Runs while a request is on its way; it may throw. */
let meanwhile: (request: string) => unknown
let orchestrator: ImportOrchestrator

beforeEach(() => {
  record = { id: 'import', status: 'active', lastBatchSequence: 4, acceptedCount: 0, rejectedCount: 0 } as HistoryImportRecord
  requests = []
  states = []
  meanwhile = () => {}
  const ask = async (request: string, change: Partial<HistoryImportRecord> = {}) => {
    requests.push(request)
    await Promise.resolve()
    await meanwhile(request)
    return (record = { ...record, ...change })
  }
  const client: ImportClient = {
    createHistoryImport: async () => ({ historyImport: await ask('create'), created: false }),
    submitBatch: async (_, { batchSequence }) => ({
      historyImport: await ask(`batch ${batchSequence}`, { lastBatchSequence: batchSequence }),
      progressRecorded: true,
      results: []
    }),
    cancelHistoryImport: () => ask('cancel'),
    completeHistoryImport: () => ask('complete'),
    resumeHistoryImport: () => ask('resume')
  }
  const batches = [[{}], [{}]] as SourceMessage[][]
  const source = { nextBatch: () => Promise.resolve(batches.shift() ?? null) }
  orchestrator = new ImportOrchestrator(client, source, { onStateChange: (state) => states.push(state) })
})

const statuses = () => states.map(({ status }) => status)

it.each([
  ['create', false, ['create', 'cancel']],
  ['batch 5', false, ['create', 'batch 5', 'cancel']],
  ['batch 5', true, ['create', 'batch 5', 'cancel']],
  ['complete', false, ['create', 'batch 5', 'batch 6', 'complete', 'cancel']],
  ['complete', true, ['create', 'batch 5', 'batch 6', 'complete', 'cancel']]
])('ends once, as cancelled, when the cancel comes during %s (which fails: %s)', async (during, fails, sent) => {
  meanwhile = async (request) => {
    if (request !== during) return
    await orchestrator.cancel()
    if (fails) throw new HistoryImportApiError({ status: 409, operation: 'any', code: 'policy_stale' })
  }
  await orchestrator.start(CREATE)
  expect(requests).toEqual(sent)
  expect(statuses().filter((status) => status !== 'uploading')).toEqual(['starting', 'cancelling', 'cancelled'])
  expect(statuses().at(-1)).toBe('cancelled')
})

it('fails when the creation does, though a cancel was asked for', async () => {
  meanwhile = async () => {
    await orchestrator.cancel()
    throw new Error('Refused')
  }
  await orchestrator.start(CREATE)
  expect(states.at(-1)).toEqual({ status: 'failed', importId: null, error: 'Refused', isCutOff: false })
})

it('resumes once a batch when the policy has changed', async () => {
  meanwhile = (request) => {
    if (request === 'batch 6') throw new HistoryImportApiError({ status: 409, operation: 'submit_history_batch', code: 'policy_stale' })
  }
  await orchestrator.start(CREATE)
  expect(requests).toEqual(['create', 'batch 5', 'batch 6', 'resume', 'batch 6'])
  const error = 'iMessage history-import API request failed: submit_history_batch (409, policy_stale)'
  expect(states.at(-1)).toEqual({ status: 'failed', importId: 'import', error, isCutOff: true })
})

it.each([
  ['cancelled', { status: 'cancelled' }],
  ['revoked', { status: 'failed', error: 'history import revoked' }]
])('stops when the backend says that the import is %s', async (status, end) => {
  meanwhile = (request) => request === 'batch 5' && (record.status = status)
  await orchestrator.start(CREATE)
  expect([requests.at(-1), states.at(-1)]).toMatchObject(['batch 5', end])
})

it('pauses after a batch and goes on from there', async () => {
  const resume = () => orchestrator.resume({ ...CREATE, importId: 'import' })
  await expect(resume()).rejects.toThrow('cannot resume from idle')
  meanwhile = (request) => request === 'batch 5' && orchestrator.pause()
  await orchestrator.start(CREATE)
  await expect(orchestrator.start(CREATE)).rejects.toThrow('cannot start from paused')
  await resume()
  expect(requests).toEqual(['create', 'batch 5', 'resume', 'batch 6', 'complete'])
  expect(statuses()).toEqual(['starting', 'uploading', 'paused', 'uploading', 'uploading', 'completed'])
})

/*
 * Checks how import records turn into a status per handle, a status per conversation and a list of
 * recent contacts.
 */
import { expect, it } from 'vitest'
import { chat, pastImport } from '../testing/text-records.ts'
import { buildImportStatusByHandle, conversationImportStatus, recentlyImportedContactIds } from './import-status.ts'

/**
 * Takes a single digit only, as the zero before it is fixed.
 */
const day = (number: number) => `2026-03-0${number}T00:00:00.000Z`

// Ann's latest import brought nothing, so her date is day 2, when the earlier one finished. Of the
// two imports of 5550100 created on day 6 the first in the list wins, hence canceled. The number
// with a dash stays a handle of its own.
it('goes by the latest import of a handle, and dates "imported" by the last that brought something', () => {
  const statuses = buildImportStatusByHandle([
    pastImport(' Ann@acme.test', { createdAt: day(1), finishedAt: day(2) }),
    pastImport('ann@acme.test', { createdAt: day(3), acceptedCount: 0 }),
    pastImport('555-0100', { createdAt: day(4), acceptedCount: 0 }),
    pastImport('5550100', { createdAt: day(6), status: 'cancelled' }),
    pastImport('5550100', { createdAt: day(6), status: 'revoked' }),
    pastImport('5550100', { createdAt: day(5) }),
    pastImport('7', { createdAt: day(7), status: 'unheard-of' })
  ])
  expect(Object.fromEntries(statuses)).toEqual({
    'ann@acme.test': { state: 'imported', at: day(2) },
    '555-0100': { state: 'up-to-date', at: day(4) },
    '5550100': { state: 'canceled', at: day(6) },
    '7': { state: undefined, at: day(7) }
  })
})

it('takes neither of two conversations with the same person for imported when one of them was', () => {
  const chats = [chat('ann'), chat('ann', { chatId: 'SMS;-;ann' }), chat('bob')]
  const statuses = buildImportStatusByHandle([pastImport('ann'), pastImport('bob')], chats)
  expect(chats.map((row) => conversationImportStatus(row, statuses)?.state)).toEqual([undefined, undefined, 'imported'])
})

// Ann comes first through day 5, then bob with day 3; dan brought nothing. Repeats go before the
// limit applies, or ann would take both places.
it('names the contacts whose messages came in last, each once', () => {
  const imports = [
    pastImport('ann', { createdAt: day(1), finishedAt: day(5) }),
    pastImport('bob', { createdAt: day(3) }),
    pastImport('cem', { createdAt: day(2) }),
    pastImport('ann', { createdAt: day(4) }),
    pastImport('dan', { createdAt: day(6), acceptedCount: 0 })
  ]
  expect(recentlyImportedContactIds(imports, 2)).toEqual(['ann', 'bob'])
})

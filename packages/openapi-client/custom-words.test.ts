/*
 * Plays the backend with a stubbed desktop bridge that holds the word list, and checks that
 * changes started together build on one another, even when one of them throws.
 */
import { expect, it, vi } from 'vitest'
import type { CustomWord } from '#packages/openapi-client/operations/index.ts'
import { changeCustomWords } from './custom-words.ts'

it("keeps colleagues' words, and those just added", async () => {
  let words: CustomWord[] = [{ word: 'Kiroa' }, { word: 'Acme' }]
  const apiFetch = vi.fn(async ({ method, body }: { method: string; body?: string }) => {
    // A PATCH replaces the whole list, so an add based on an outdated list would wipe out the
    // other's word.
    if (method === 'PATCH') words = (JSON.parse(body!) as { custom_words: CustomWord[] }).custom_words
    return { status: 200, statusText: '', headers: {}, body: JSON.stringify({ organization_profile: { custom_words: words } }) }
  })
  vi.stubGlobal('desktopBridge', { apiFetch })
  const add = (word: string) => changeCustomWords('o1', (present) => [...present, { word }])
  const refused = changeCustomWords('o1', () => {
    throw new Error('no change')
  })
  const [, saved] = await Promise.all([add('MEDDIC'), add('BANT')])
  await expect(refused).rejects.toThrow('no change')
  expect(saved.map(({ word }) => word)).toEqual(['Kiroa', 'Acme', 'MEDDIC', 'BANT'])
  expect(words).toEqual(saved)
})

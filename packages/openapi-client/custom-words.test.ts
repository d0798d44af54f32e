import { expect, it, vi } from 'vitest'
import type { CustomWord } from '#packages/openapi-client/operations/index.ts'
import { changeCustomWords } from './custom-words.ts'

it("keeps colleagues' words", async () => {
  let words: CustomWord[] = [{ word: 'Kiroa' }, { word: 'Acme' }]
  const apiFetch = vi.fn(async ({ method, body }: { method: string; body?: string }) => {
    if (method === 'PATCH') words = (JSON.parse(body!) as { custom_words: CustomWord[] }).custom_words
    return { status: 200, statusText: '', headers: {}, body: JSON.stringify({ organization_profile: { custom_words: words } }) }
  })
  vi.stubGlobal('desktopBridge', { apiFetch })
  const saved = await changeCustomWords('o1', (present) => [...present, { word: 'MEDDIC' }])
  expect(saved.map(({ word }) => word)).toEqual(['Kiroa', 'Acme', 'MEDDIC'])
  expect(words).toEqual(saved)
})

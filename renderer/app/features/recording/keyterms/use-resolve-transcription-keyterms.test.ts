/*
 * Checks which terms a recording is given, from the real queries and cache down to a stubbed
 * desktopBridge.apiFetch. The stub answers from words and customWords, which a test changes before
 * it resolves the terms.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { queryClient } from '#packages/openapi-client/index.ts'
import type { ApiFetchRequest } from '#packages/openapi-client/operations/index.ts'
import { answer } from '../../../base/testing/fake-desktop-bridge.ts'
import { saveOrgCustomWords } from './keyterm-queries.ts'
import { resolveTranscriptionKeyterms } from './use-resolve-transcription-keyterms.ts'

let words: unknown[]
let customWords: { word: string }[] | undefined

/**
 * A PATCH replaces customWords, so later reads see the saved list. With customWords undefined the
 * organisation request fails with 500.
 */
const apiFetch = vi.fn(async ({ url, method, body }: ApiFetchRequest) => {
  if (url.endsWith('/transcription_hint_words')) return answer(200, { words })
  if (url.endsWith('/trackers/_list')) return answer(200, { list_data: [{}, { phrases: ['pricing', 'ACME'] }] })
  if (method === 'PATCH') customWords = (JSON.parse(body!) as { custom_words: { word: string }[] }).custom_words
  return customWords ? answer(200, { organization_profile: { custom_words: customWords } }) : answer(500, {})
})

/**
 * Cached answers leave nothing fetching from the outset, so the wait also asks for more than the
 * two default terms.
 */
async function keyterms(): Promise<string[]> {
  const resolution = resolveTranscriptionKeyterms('m', 'acme')
  expect(resolution.snapshot()).toEqual(['Kiroa', 'Kiroa AI'])
  await vi.waitUntil(() => queryClient.isFetching() === 0 && resolution.snapshot().length > 2)
  return resolution.snapshot()
}

// Without the clearing, answers still fresh from the test before would be used instead of these.
beforeEach(() => {
  queryClient.clear()
  vi.stubGlobal('desktopBridge', { apiFetch })
  words = [' Acme ', '', 7]
  customWords = [{ word: ' kiroa ai' }, { word: 'Zephyr' }]
})

// ' Acme ' is trimmed and beats the later 'ACME', ' kiroa ai' yields to the default, and '' and 7
// are dropped.
it('takes each term once, in its first spelling', async () => {
  expect(await keyterms()).toEqual(['Kiroa', 'Kiroa AI', 'Acme', 'Zephyr', 'pricing'])
})

it('does without a source that fails', async () => {
  customWords = undefined
  expect(await keyterms()).toEqual(['Kiroa', 'Kiroa AI', 'Acme', 'pricing'])
})

// Two defaults and 98 meeting words fill the hundred, so later sources get no place.
it('stops at a hundred', async () => {
  words = Array.from({ length: 150 }, (_, index) => `word ${index}`)
  expect((await keyterms()).slice(2)).toEqual(words.slice(0, 98))
})

it("starts the next recording with a saved word, and keeps a colleague's", async () => {
  await keyterms()
  customWords = [{ word: 'Colleague' }]
  await saveOrgCustomWords({ organizationId: 'acme', change: (present) => [...present, { word: 'Mine' }], queryClient })
  apiFetch.mockClear()
  expect(await keyterms()).toEqual(['Kiroa', 'Kiroa AI', 'Acme', 'Colleague', 'Mine', 'pricing'])
  expect(apiFetch).not.toHaveBeenCalled()
})

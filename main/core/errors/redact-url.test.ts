import { expect, it } from 'vitest'
import { redactUrl } from './redact-url.ts'

it.each([
  [
    'https://kiroa.test/api/v1/notes/6f1c0a52-8a3b-4a3e-9a54-0d8f5e2b7c11/42?token=abc&page=2#top',
    'https://kiroa.test/api/v1/notes/<redacted>/<redacted>?token=&page='
  ],
  ['https://kiroa.test:8443/rooms/mtgAbCdEfGhIjKlMn', 'https://kiroa.test:8443/rooms/<redacted>'],
  ['https://kiroa.test/transcription-session/user_preference//', 'https://kiroa.test/transcription-session/user_preference//'],
  ['https://ann:pass/word@kiroa.test/a', 'https://<redacted>@kiroa.test/a'],
  ['not a url', 'not a url']
])('%s', (url, redacted) => {
  expect(redactUrl(url)).toBe(redacted)
})

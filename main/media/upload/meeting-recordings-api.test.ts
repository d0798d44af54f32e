/*
 * Puts a canned `Response` in place of the global `fetch` and checks both directions: the address,
 * method and headers that go out, and the result or error made of what comes back. A body can be
 * read once, so each call under test needs its own `answer`. The spies are removed after each
 * test.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { completeRecording, getRecording, isRecordingUploadEnabled } from './meeting-recordings-api.ts'

const session = { token: 't1', userId: 'ann', orgId: 'acme', userEmail: 'ann@acme.test' }
const answer = (status: number, body = '{}') => vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response(body, { status }))
afterEach(() => vi.restoreAllMocks())

it('asks in the name of the session that it is given', async () => {
  const fetch = answer(200, '{"recording":{"id":"a/b c"}}')
  expect(await completeRecording(session, 'a/b c')).toEqual({ id: 'a/b c' })
  const [url, request] = fetch.mock.calls[0]!
  expect(url).toMatch(/\/api\/desktop-bff\/api\/v1\/meeting_recordings\/a%2Fb%20c\/_complete$/)
  expect(request).toMatchObject({ method: 'POST', body: undefined })
  expect(request?.headers).toEqual({
    'Content-Type': 'application/json',
    Authorization: 'Bearer t1',
    'x-client-type': 'desktop',
    'x-kiroa-user-id': 'ann',
    'x-kiroa-org-id': 'acme'
  })
})

// Whatever the body holds, the status must survive: an empty code counts as none, `null` parses
// but has no details, and HTML does not parse at all.
it.each([
  ['{"details":{"error_code":"FULL"}}', 'FULL', 'Meeting recording read failed: 409 FULL'],
  ['{"details":{"error_code":""}}', undefined, 'Meeting recording read failed: 409'],
  ['null', undefined, 'Meeting recording read failed: 409'],
  ['<html>', undefined, 'Meeting recording read failed: 409']
])('reads the refusal %s', async (body, errorCode, message) => {
  answer(409, body)
  await expect(getRecording(session, 'r')).rejects.toMatchObject({ status: 409, operation: 'read', errorCode, message })
})

it('tells from a missing recording that uploads are enabled', async () => {
  answer(404)
  expect(await isRecordingUploadEnabled(session)).toBe(true)
  answer(403)
  expect(await isRecordingUploadEnabled(session)).toBe(false)
  // Neither 404 nor 403 answers the question, so the error has to reach the caller.
  answer(500)
  await expect(isRecordingUploadEnabled(session)).rejects.toThrow('500')
})

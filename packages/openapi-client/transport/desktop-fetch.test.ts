// @vitest-environment happy-dom
import type { PostHog } from 'posthog-js'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { setAnalyticsClient } from '../analytics/analytics-client.ts'
import { createDesktopFetch } from './desktop-fetch.ts'
import type { ApiFetchRequest, ApiFetchResponse } from '#packages/openapi-client/operations/index.ts'

const URL_OF_NOTES = 'https://app/api/desktop-bff/api/v1/notes/_list'
const answer: ApiFetchResponse = { ok: true, status: 200, statusText: 'OK', headers: { 'x-test': '1' }, body: '{}' }
const apiFetch = vi.fn<(request: ApiFetchRequest) => Promise<ApiFetchResponse>>()
const capture = vi.fn()
/**
 * One `fetch` serves all the tests, because the bridge is looked up anew at each call and not when
 * this is made.
 */
const fetch = createDesktopFetch()

beforeEach(() => {
  vi.stubGlobal('desktopBridge', { apiFetch })
  window.__kiroaAnalyticsSink = { capture }
  // The reset also takes away the answer that a test has set, so the usual one is given again.
  apiFetch.mockReset().mockResolvedValue(answer)
  capture.mockReset()
})

afterEach(() => {
  delete window.__kiroaAnalyticsSink
  vi.restoreAllMocks()
})

describe('createDesktopFetch', () => {
  it.each([
    ['text as it is', 'a', 'a'],
    ['a plain record as JSON', { a: 1 } as unknown as BodyInit, '{"a":1}'],
    ['nothing', undefined, undefined]
  ])('hands over %s', async (_, body, text) => {
    await fetch(new URL(URL_OF_NOTES), { method: 'POST', body })
    // `timeoutMs` is handed over too, as undefined, which this comparison does not tell from a
    // missing key.
    expect(apiFetch).toHaveBeenCalledExactlyOnceWith({ url: URL_OF_NOTES, method: 'POST', headers: {}, body: text })
  })

  it('lets the settings win over the request', async () => {
    // A string body gives the request the content type `text/plain`, and by that type its text is
    // let through.
    const request = new Request(URL_OF_NOTES, { method: 'POST', body: 'old', headers: { 'X-One': '1', 'X-Two': '1' } })
    await fetch(request)
    // The request can be used again because only a clone of it was read. Header names ignore case,
    // so `x-TWO` replaces `X-Two`, while `X-One` stays.
    await fetch(request, { method: 'PUT', body: 'new', headers: [['x-TWO', '2']] })
    const sent = apiFetch.mock.calls.map(([{ method, body, headers }]) => [method, body, new Headers(headers)] as const)
    expect(sent.map(([method, body, headers]) => [method, body, headers.get('x-one'), headers.get('x-two')])).toEqual([
      ['POST', 'old', '1', '1'],
      ['PUT', 'new', '1', '2']
    ])
  })

  it.each([new FormData(), new Blob(['a']), new Uint8Array([1])])('refuses a body that only text would survive: %s', async (body) => {
    // Given in the settings, a body is judged by its prototype: it is neither a string, an array
    // nor a plain object.
    await expect(fetch(URL_OF_NOTES, { method: 'POST', body })).rejects.toThrow('text or JSON')
    // Inside a `Request` the body is only a stream, so here the content type decides.
    const request = new Request(URL_OF_NOTES, { method: 'POST', body, headers: { 'content-type': 'application/octet-stream' } })
    await expect(fetch(request)).rejects.toThrow('text or JSON')
    // The body is turned into text before anything is sent, so a refusal never reaches the main
    // process.
    expect(apiFetch).not.toHaveBeenCalled()
  })

  it('turns the answer into a response', async () => {
    const response = await fetch(URL_OF_NOTES)
    expect([response.status, response.statusText, response.headers.get('x-test'), await response.text()]).toEqual([200, 'OK', '1', '{}'])
  })

  // `Response` throws when it is given a body with status 204 or 304, and the answer here has the
  // body `{}`. For HEAD it would not throw, but the body would come through; the lower-case `head`
  // shows that case does not matter.
  it.each([
    ['head', 200],
    ['GET', 204],
    ['GET', 304]
  ])('gives no body for %s with status %s', async (method, status) => {
    apiFetch.mockResolvedValue({ ...answer, status })
    expect((await fetch(URL_OF_NOTES, { method })).body).toBeNull()
  })

  it('reports a lost connection as the platform would', async () => {
    apiFetch.mockResolvedValue({ ...answer, status: 0, isNetworkError: true })
    await expect(fetch(URL_OF_NOTES)).rejects.toEqual(new TypeError('Failed to fetch'))
    // The event goes out before the answer is turned into an error, so a lost connection is
    // counted as well. No method was given, hence `GET`.
    expect(capture).toHaveBeenCalledExactlyOnceWith(
      'api_request_completed',
      expect.objectContaining({ outcome: 'network_error', status_code: 0, method: 'GET', service_area: 'notes' })
    )
  })
})

describe('the event about a request', () => {
  it('is sent before the caller has the answer, also when there is none', async () => {
    // `finally` runs as soon as the request settles, so the event must have been captured by then.
    await fetch(URL_OF_NOTES).finally(() => expect(capture).toHaveBeenCalledOnce())
    apiFetch.mockRejectedValue(new Error('closed'))
    await expect(fetch(URL_OF_NOTES)).rejects.toThrow('closed')
    // The second request got no answer at all, only an error. It is reported with status 0, which
    // makes it a `network_error`, and the error itself still reaches the caller.
    expect(capture.mock.calls.map(([, { outcome }]) => outcome)).toEqual(['success', 'network_error'])
  })

  it('is dropped when somebody signed in or out meanwhile', async () => {
    // The identity is read twice for each request, at its start and at its end. Here it changes
    // from `a` to `b` in between, so the event is held back.
    const identity = vi.fn<() => string>().mockReturnValueOnce('a').mockReturnValueOnce('b')
    setAnalyticsClient({ get_distinct_id: identity } as unknown as PostHog)
    await fetch(URL_OF_NOTES)
    expect(capture).not.toHaveBeenCalled()
    // A client that throws counts as having no identity. Without one at the start there is nobody
    // to mix up, and the event is sent.
    identity.mockImplementation(() => {
      throw new Error('not ready')
    })
    await fetch(URL_OF_NOTES)
    expect(capture).toHaveBeenCalledOnce()
  })

  it('cannot harm the request', async () => {
    capture.mockImplementation(() => {
      throw new Error('sink')
    })
    // The report is made before the answer is returned, so an error that escaped from it would
    // reach the caller in place of the answer.
    expect((await fetch(URL_OF_NOTES)).status).toBe(200)
  })
})

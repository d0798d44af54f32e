/*
 * Runs the generated service calls through a real client, with only fetch replaced, so naming, URL
 * building, header merging and the reading of answers are tested together. Each test picks the
 * text and status that the backend answers with, then checks either the request that fetch
 * received or the result or rejection that the caller gets.
 */
import { describe, expect, it, vi } from 'vitest'
import { createClient } from './client.ts'
import { createServiceCalls } from './operation-call.ts'

/**
 * Each call gets a new Response, since a body can be read only once and some tests call twice.
 */
function servicesAnswering(content: string, status = 200) {
  const fetch = vi.fn(async (_url: string, _init: RequestInit) => new Response(content, { status }))
  return { fetch, services: createServiceCalls(createClient({ baseUrl: 'https://app', fetch })) }
}

describe('a call of an operation', () => {
  it('goes by the name that the backend gives to the operation', () => {
    const { services } = servicesAnswering('')
    const calls = Object.values(services).flatMap((service) => Object.keys(service))
    expect(calls).toHaveLength(64)
    // Path words are capitalized and joined between name and verb: patchMeeting with PATCH on
    // /api/v1/meetings/{meeting_id} becomes patchMeetingApiV1MeetingsMeetingIdPatch.
    expect(calls).toEqual(
      expect.arrayContaining([
        'askMeetingQaApiV1MeetingsMeetingIdQaPost',
        'listCalendarEventsV2ApiV1ActivitiesCalendarsListEventsV2Post',
        'listCustomObjectRecordsApiV1CustomObjectDataCustomObjectIdListRecordsPost',
        'deleteDomainCrmAssociationApiV1DomainCrmAssociationsFromObjectTypeFromObjectIdToObjectTypeToObjectIdRelTypeDelete'
      ])
    )
  })

  it('sends what the operation and the caller say', async () => {
    const { fetch, services } = servicesAnswering('{"id":"m1"}')
    const body = { title: 'Renewal' }
    const result = await services.MeetingService.patchMeetingApiV1MeetingsMeetingIdPatch({ path: { meeting_id: 'm1' }, body })
    expect(result.data).toEqual({ id: 'm1' })
    const [url, init] = fetch.mock.calls[0]!
    expect(url).toBe('https://app/api/v1/meetings/m1')
    expect(init).toMatchObject({ method: 'PATCH', headers: { 'content-type': 'application/json' }, body: '{"title":"Renewal"}' })

    await services.MeetingService.deleteMeetingApiV1MeetingsMeetingIdDeletePost({ path: { meeting_id: 'm1' } })
    expect(fetch.mock.calls[1]![1]).toMatchObject({ method: 'POST', headers: {}, body: undefined })

    // Header names are lower-cased before merging, so the caller's type replaces the default
    // instead of standing beside it in another spelling.
    await services.ChatService.createChatApiV1ChatPost({ headers: { 'Content-Type': 'application/x' } })
    expect(fetch.mock.calls[2]![1]).toMatchObject({ headers: { 'content-type': 'application/x' }, body: undefined })
  })

  // JSON is parsed and other text kept, but an empty body would be a falsy error, so an Error with
  // the status takes its place.
  it.each([
    ['{"detail":"gone"}', { detail: 'gone' }],
    ['Bad gateway', 'Bad gateway'],
    ['', new Error('The backend answered with status 502')]
  ])('gives the refusal %j as it came', async (content, error) => {
    const { services } = servicesAnswering(content, 502)
    const call = services.TeamService.listTeamsApiV1TeamsListPost
    expect(await call({ body: {} })).toMatchObject({ error, response: { status: 502 } })
    await expect(call({ body: {}, throwOnError: true })).rejects.toEqual(error)
  })

  // Only a field that contradicts the expected value denies success. In "{}" the field is
  // undefined, so the expected value stands in for it and matches; empty and unparsable answers
  // pass the same way.
  it.each([
    ['{"success":false}', false],
    ['{"success":true}', true],
    ['{}', true],
    ['', true],
    ['<html>', true]
  ])('takes the answer %j to an order for carried out: %s', async (content, isCarriedOut) => {
    const { services } = servicesAnswering(content)
    const call = services.MeetingService.processMeetingCompletionApiV1MeetingsProcessMeetingCompletionPost
    expect((await call({ body: { meeting_id: 'm1' } })).error === undefined).toBe(isCarriedOut)
  })

  // No throwOnError is given: the operation's own `rejects` flag turns the failure into a
  // rejection.
  it('always rejects where a failure would pass for an empty answer', async () => {
    const { services } = servicesAnswering('{"detail":"down"}', 503)
    await expect(services.CalendarService.listCalendarEventsV2ApiV1ActivitiesCalendarsListEventsV2Post({ body: {} })).rejects.toEqual({
      detail: 'down'
    })
  })

  // The URL is built inside the client's try block, so the exception becomes a result without a
  // response, before fetch is reached.
  it('sends nothing when a value is missing, and says so like any failure', async () => {
    const { fetch, services } = servicesAnswering('{}')
    const result = await services.ChatService.deleteChatApiV1ChatChatIdDelete({ path: { chat_id: '..' } })
    expect(result.error).toEqual(new Error('".." is no chat_id'))
    expect(fetch).not.toHaveBeenCalled()
  })

  it('fails when a success holds no JSON, unless nobody reads it', async () => {
    const { services } = servicesAnswering('<html>')
    expect((await services.ChatService.deleteChatApiV1ChatChatIdDelete({ path: { chat_id: 'c' } })).error).toBeUndefined()
    expect((await services.TeamService.listTeamsApiV1TeamsListPost({ body: {} })).error).toBeInstanceOf(SyntaxError)
  })
})

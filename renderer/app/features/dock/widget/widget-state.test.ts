import { expect, it } from 'vitest'
import type { Meeting } from '#packages/openapi-client/operations/index.ts'
import { resolveWidgetState, type WidgetStateInputs } from './widget-state.ts'

const nowMs = Date.parse('2027-01-05T11:00:00Z')
const inMinutes = (minutes: number) => new Date(nowMs + minutes * 60_000).toISOString()
const IDLE = { status: 'none', meetingId: null, title: null, startedAt: null, startingAction: null } as const
const sessionOf = (user_id: string) => ({ activeLocalSession: { session_id: 's', status: 'RECORDING', started_at: '', user_id } })

const running = { starts_at: inMinutes(-5), ends_at: inMinutes(25) }
const over = { starts_at: inMinutes(-90), ends_at: inMinutes(-60) }
const done = { ...over, is_recorded: true, meeting_status: 'completed' }

function stateOf(meeting: Partial<Meeting> | undefined, inputs: Partial<WidgetStateInputs> = {}) {
  return resolveWidgetState({
    routeMeetingId: 'm1',
    routeMeeting: meeting && { data: { id: 'm1', owner_user_id: 'ann', ...meeting } },
    nowMs,
    activeRecording: IDLE,
    pausedMeetingId: null,
    wasRecordedHere: false,
    activeLocalSession: null,
    currentUserId: 'ann',
    ...inputs
  })
}

it.each<[string, Partial<Meeting> | undefined, Partial<WidgetStateInputs>, object]>([
  ['still loading', undefined, {}, { kind: 'hidden' }],
  ['hours ahead', { starts_at: inMinutes(120) }, {}, { kind: 'upcoming', timing: 'far', title: 'Untitled meeting' }],
  ['about to begin', { starts_at: inMinutes(5) }, {}, { kind: 'upcoming', timing: 'imminent' }],
  ['under way', running, {}, { kind: 'upcoming', timing: 'in-progress' }],
  ['over and never recorded', over, {}, { kind: 'hidden' }],
  ['canceled', { ...running, meeting_status: 'canceled' }, {}, { kind: 'hidden' }],
  ['a no-show', { ...running, is_no_show: true }, {}, { kind: 'hidden' }],
  ['canceled, but just recorded here', { meeting_status: 'canceled' }, { pausedMeetingId: 'm1' }, { kind: 'suspended' }],
  ['with the user’s session open', over, sessionOf('ann'), { kind: 'suspended' }],
  ['completed and the user’s', done, {}, { kind: 'suspended' }],
  ['the user’s, but recorded by a colleague', { ...done, created_by_user_id: 'bo' }, {}, { kind: 'past-finalized', isBotMeeting: false }],
  ['organised by the user, and recorded without them', { ...done, attendee_user_id_list: ['bo'] }, {}, { kind: 'past-finalized' }],
  ['a colleague’s, and recorded here', { ...done, owner_user_id: 'bo' }, { wasRecordedHere: true }, { kind: 'suspended' }],
  [
    'being recorded by a colleague',
    { ...running, is_recorded: true },
    { ...sessionOf('bo'), pausedMeetingId: 'm1' },
    { kind: 'past-unfinalized' }
  ],
  ['being analysed', { ...done, owner_user_id: 'bo', meeting_status: 'analyzing' }, {}, { kind: 'past-unfinalized' }],
  ['with the bot in it', { ...running, meeting_bot_status: 'in_call_paused' }, {}, { kind: 'suspended' }],
  ['with the bot in it and no end', { is_recorded: true, meeting_bot_status: 'in_call_paused' }, {}, { kind: 'past-unfinalized' }],
  [
    'recorded by the bot',
    { ...done, meeting_bot_status_history: [{ status: 'in_call_recording' }] },
    {},
    { kind: 'past-finalized', isBotMeeting: true }
  ],
  [
    'recorded here once, and by the bot',
    { ...done, meeting_bot_status_history: [{ status: 'in_call_recording' }] },
    { wasRecordedHere: true },
    { kind: 'past-finalized' }
  ],
  ['recorded here in place of the bot', { ...done, is_bot_enabled: true }, {}, { kind: 'suspended' }]
])('a meeting that is %s', (_, meeting, inputs, expected) => {
  expect(stateOf(meeting, inputs)).toMatchObject(expected)
})

it('is live only on the page of the recorded meeting, even before that has loaded', () => {
  const activeRecording = { status: 'starting', meetingId: 'm1', title: 'Call', startedAt: 1, startingAction: 'start' } as const
  expect(stateOf(undefined, { activeRecording })).toMatchObject({ kind: 'live', title: 'Call', isStarting: true, startingAction: 'start' })
  expect(stateOf(running, { activeRecording, routeMeetingId: 'm2' }).kind).toBe('upcoming')
})

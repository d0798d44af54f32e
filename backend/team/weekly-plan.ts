/** A meeting that comes back. People are named by their first name in lower case; the first is the host. */
export interface PlannedMeeting {
  /**
   * Customer meetings put the customer's name before a colon; internal ones have no such prefix.
   */
  title: string
  description?: string
  /** 1 is Monday. */
  weekday: number
  /** One of two weeks that take turns; without it the meeting comes back every week. */
  week?: 1 | 2
  /** Local time; without it the event takes the whole day. */
  time?: string
  /**
   * Length of the meeting. An entry with a time may leave it out, as the Tuesday one does that
   * describes itself as a half hour.
   */
  minutes?: number
  /**
   * The same keys from which stableId makes the ids of users. Names that are not in TEAM, such as
   * 'viktor' or 'dana', are not among the users in people.ts.
   */
  people: string[]
  /**
   * Left out where no video call is named, as for the talk of Mara and Tomás and the day at the
   * second warehouse.
   */
  provider?: 'Zoom' | 'Google Meet' | 'Microsoft Teams'
}

/**
 * Mara stands first and so hosts each meeting that uses this list. Entries with people: TEAM share
 * this one array, so a change to it through one of them would show in all; those that spread it
 * have a copy of their own.
 */
const TEAM = ['mara', 'tomas', 'priya', 'jonas', 'amara']

/** These take turns whenever the calendar has nothing that could be started at once. */
export const meetingsAtShortNotice: Pick<PlannedMeeting, 'title' | 'people' | 'provider'>[] = [
  { title: 'Haldane Plastics: getting to know each other', people: [...TEAM, 'viktor'], provider: 'Zoom' },
  { title: 'Tidewell Logistics: questions from the shift leads', people: [...TEAM, 'kofi'], provider: 'Google Meet' },
  { title: 'Oakrow: what the works council said', people: [...TEAM, 'helen'], provider: 'Microsoft Teams' },
  { title: 'Northmoor: a word about the rota', people: [...TEAM, 'ben'], provider: 'Zoom' }
]

/**
 * The first four entries carry no week and so belong to both. With the ten of week 1 that makes
 * fourteen meetings in one week, and with the six of week 2 ten in the other. The entries stand in
 * order of weekday and time within each group, which helps to spot clashes. The Thursday visit in
 * week 1 has no time, so it lies over the whole day beside two timed meetings that share people
 * with it.
 */
export const weeklyPlan: PlannedMeeting[] = [
  { weekday: 1, time: '09:30', minutes: 45, title: 'The week ahead', people: TEAM, provider: 'Google Meet' },
  { weekday: 2, time: '16:00', title: 'Mara and Tomás', description: 'Our weekly half hour', people: ['mara', 'tomas'] },
  { weekday: 3, time: '15:00', minutes: 60, title: 'Product news for sales', people: TEAM, provider: 'Google Meet' },
  { weekday: 5, time: '15:30', minutes: 15, title: 'The week in fifteen minutes', people: TEAM, provider: 'Google Meet' },

  ...inWeek(1, [
    {
      weekday: 1,
      time: '11:00',
      title: 'Oakrow: call with the home managers',
      people: ['tomas', 'mara', 'helen'],
      provider: 'Microsoft Teams'
    },
    { weekday: 1, time: '14:30', title: 'Haldane Plastics: discovery', people: ['priya', 'jonas', 'viktor'], provider: 'Zoom' },
    {
      weekday: 2,
      time: '10:00',
      title: 'Kestrel: pilot plan for terminal two',
      people: ['priya', 'mara', 'jonas', 'aisha', 'piotr'],
      provider: 'Google Meet'
    },
    { weekday: 2, time: '13:30', title: 'Northmoor: demo for the surgeons’ office', people: ['amara', 'jonas', 'ben'], provider: 'Zoom' },
    { weekday: 3, time: '09:00', title: 'Pellworth Bakeries: contract', people: ['tomas', 'mara', 'ines', 'rob'], provider: 'Zoom' },
    { weekday: 3, time: '11:30', title: 'Northmoor: renewal proposal', people: ['amara', 'mara', 'greta'], provider: 'Zoom' },
    { weekday: 4, title: 'Amara at Tidewell, second warehouse', people: ['amara', 'mara', 'priya'] },
    { weekday: 4, time: '10:30', title: 'Tidewell Logistics: procurement', people: ['mara', 'priya', 'dana'], provider: 'Zoom' },
    { weekday: 4, time: '14:00', title: 'Oakrow: payroll import', people: ['jonas', 'tomas', 'luis'], provider: 'Microsoft Teams' },
    { weekday: 5, time: '09:30', title: 'Kestrel: audit log', people: ['jonas', 'priya', 'mara', 'piotr'], provider: 'Google Meet' }
  ]),

  ...inWeek(2, [
    { weekday: 1, time: '13:00', title: 'Haldane Plastics: demo', people: ['priya', 'jonas', 'mara', 'viktor'], provider: 'Zoom' },
    {
      weekday: 2,
      time: '11:00',
      title: 'Kestrel: kick-off with the ramp crew',
      people: ['priya', 'jonas', 'aisha'],
      provider: 'Google Meet'
    },
    {
      weekday: 2,
      time: '14:00',
      title: 'Oakrow: two homes for the pilot',
      people: ['tomas', 'mara', 'helen', 'luis'],
      provider: 'Microsoft Teams'
    },
    { weekday: 3, time: '10:00', title: 'Pellworth Bakeries: training plan', people: ['amara', 'tomas', 'ines'], provider: 'Zoom' },
    {
      weekday: 4,
      time: '10:30',
      title: 'Tidewell Logistics: numbers of both warehouses',
      people: ['priya', 'mara', 'dana', 'kofi'],
      provider: 'Zoom'
    },
    { weekday: 5, time: '11:00', title: 'Northmoor: on-call duties', people: ['amara', 'mara', 'greta', 'ben'], provider: 'Zoom' }
  ])
]

/**
 * Copies each entry and sets its week, so the lists above needn't repeat it. The week is written
 * after the spread and thus wins over one that an entry already has: { weekday: 1, week: 2 }
 * passed with 1 comes out with week 1.
 */
function inWeek(week: 1 | 2, meetings: PlannedMeeting[]): PlannedMeeting[] {
  return meetings.map((meeting) => ({ ...meeting, week }))
}

import { beforeEach, describe, expect, it, vi } from 'vitest'
import { type App, pass, PlayedComputer } from './played-computer.tsx'
import { microphone as mic } from './scripted-microphone.ts'
import { notices } from './scripted-notices.ts'

vi.mock('#main/transcription/create-recording-provider.ts', () => import('./scripted-microphone.ts'))
vi.mock('#main/windows/notices/notification-window-manager.ts', () => import('./scripted-notices.ts'))
vi.mock('#native/shell/open-url.ts', () => ({ openUrl: async () => {} }))

const SECOND = 1000
const MINUTE = 60 * SECOND

let computer: PlayedComputer
beforeEach(async () => {
  computer = await PlayedComputer.start()
  notices.clear()
})

/** Somebody speaks, and a moment later it is saved. */
async function say(text: string): Promise<void> {
  mic.say(text)
  await pass(SECOND)
}

/** These apps hold the microphone for so many seconds. A moment after they have taken it, the user presses a button, if it is there. */
type Step = [apps: App[], seconds: number, button?: 'New note' | 'Take notes']

/** Plays the steps, at whose ends somebody says their number, and answers which of these stand in which meeting. */
async function play(steps: Step[]): Promise<Record<string, string>> {
  for (const [index, [apps, seconds, button]] of steps.entries()) {
    computer.hold(...apps)
    await pass(2 * SECOND)
    if (button === 'New note') await computer.pressNewNote()
    if (button === 'Take notes') notices.press()
    await pass((seconds - 2) * SECOND)
    mic.say(String(index))
  }
  await pass(MINUTE)
  return Object.fromEntries(Object.entries(computer.transcripts).map(([meeting, said]) => [meeting, said.join('')]))
}

const AFTERWARDS: Step[] = [
  [[], 10],
  [[], 60]
]

describe.each<[kind: string, table: [what: string, steps: Step[], transcripts: Record<string, string>][]]>([
  [
    'each call in its own meeting',
    [
      ...([20, 90, 400] as const).flatMap((overlap) =>
        (
          [
            ['zoom', 'chrome'],
            ['chrome', 'zoom'],
            ['zoom', 'teams'],
            ['firefox', 'chrome']
          ] as const
        ).map(([first, next]): [string, Step[], Record<string, string>] => [
          `when ${next} opens ${overlap} seconds before ${first} is left`,
          [[[first], 600, 'Take notes'], [[first, next], overlap], [[next], 10], [[next], 600, 'Take notes'], ...AFTERWARDS],
          { 'note-1': '01', 'note-2': '3' }
        ])
      ),
      [
        'when the last one was short',
        [[['zoom'], 25, 'Take notes'], [['zoom', 'chrome'], 10], [['chrome'], 10], [['chrome'], 600, 'Take notes'], ...AFTERWARDS],
        { 'note-1': '01', 'note-2': '3' }
      ],
      [
        'when the last one was a long talk with colleagues',
        [[['slack'], 1200, 'Take notes'], [['slack', 'zoom'], 10], [['zoom'], 10], [['zoom'], 600, 'Take notes'], ...AFTERWARDS],
        { 'note-1': '01', 'note-2': '3' }
      ],
      [
        'when the next app opens just after the last is left',
        [[['zoom'], 600, 'Take notes'], [[], 2], [['chrome'], 10], [['chrome'], 600, 'Take notes'], ...AFTERWARDS],
        { 'note-1': '01', 'note-2': '3' }
      ],
      [
        'when a telephone in a tab holds the microphone all day',
        [
          [['chrome'], 600],
          [['chrome', 'zoom'], 15],
          [['chrome', 'zoom'], 600, 'Take notes'],
          [['chrome'], 10],
          [['chrome'], 600],
          [['chrome', 'zoom'], 15],
          [['chrome', 'zoom'], 600, 'Take notes'],
          [['chrome'], 10],
          [['chrome'], 60]
        ],
        { 'note-1': '2', 'note-2': '6' }
      ],
      [
        'when a telephone in a tab was there before "New note"',
        [
          [['chrome'], 600],
          [['chrome'], 20, 'New note'],
          [['chrome', 'zoom'], 600],
          [['chrome'], 10],
          [['chrome'], 60]
        ],
        { 'note-1': '12' }
      ],
      [
        'when notes are wanted of the next call before the last is left',
        [[['zoom'], 600, 'Take notes'], [['zoom', 'chrome'], 100, 'New note'], [['chrome'], 600], ...AFTERWARDS],
        { 'note-1': '0', 'note-2': '12' }
      ],
      [
        'when notes of the last one were begun late',
        [
          [['zoom'], 1200],
          [['zoom'], 400, 'New note'],
          [['zoom', 'chrome'], 100],
          [['chrome'], 10],
          [['chrome'], 600, 'Take notes'],
          ...AFTERWARDS
        ],
        { 'note-1': '12', 'note-2': '4' }
      ],
      [
        'when notes are wanted of the next call before it is joined',
        [[['zoom'], 600, 'Take notes'], [['zoom'], 10, 'New note'], [['zoom', 'teams'], 100], [['teams'], 600], ...AFTERWARDS],
        { 'note-1': '0', 'note-2': '123' }
      ]
    ]
  ],
  [
    'one call in one meeting',
    [
      ['in a browser', [[['chrome'], 600, 'Take notes'], ...AFTERWARDS], { 'note-1': '0' }],
      ['in an app that is on no list', [[['phone'], 600, 'New note'], ...AFTERWARDS], { 'note-1': '0' }],
      ['that is joined minutes after "New note"', [[[], 200, 'New note'], [['zoom'], 600], ...AFTERWARDS], { 'note-1': '01' }],
      ['that is joined very late', [[[], 600, 'New note'], [['chrome'], 600], ...AFTERWARDS], { 'note-1': '01' }],
      ['that is over soon', [[['zoom'], 35, 'Take notes'], ...AFTERWARDS], { 'note-1': '0' }],
      ['that is over soon after "New note"', [[[], 60, 'New note'], [['zoom'], 30], ...AFTERWARDS], { 'note-1': '01' }],
      ...[2, 3, 4].map((seconds): [string, Step[], Record<string, string>] => [
        `whose app lets go for ${seconds} seconds`,
        [[['zoom'], 600, 'Take notes'], [[], seconds], [['zoom'], 600, 'Take notes'], ...AFTERWARDS],
        { 'note-1': '012' }
      ]),
      [
        'whose app has helpers',
        [[['zoom'], 600, 'Take notes'], [['zoom helper'], 600], [['zoom'], 60], ...AFTERWARDS],
        { 'note-1': '012' }
      ],
      [
        'beside which a browser shares something',
        [[['zoom'], 600, 'Take notes'], [['zoom', 'chrome'], 600], [['zoom'], 600], ...AFTERWARDS],
        { 'note-1': '012' }
      ],
      [
        'that is short, beside a telephone in a tab, and not the next one',
        [
          [['chrome'], 900],
          [['chrome', 'zoom'], 90, 'New note'],
          [['chrome'], 60],
          [['chrome', 'zoom'], 600],
          [['chrome'], 60]
        ],
        { 'note-1': '1' }
      ],
      ...(
        [
          ['a telephone in a tab that was opened shortly before it, or had been there when the app was started', 'chrome'],
          ['a talk with colleagues that outlasts it', 'slack']
        ] as const
      ).map(([what, other]): [string, Step[], Record<string, string>] => [
        `beside ${what}`,
        [
          [[other], 180],
          [[other, 'zoom'], 1200, 'New note'],
          [[other], 10],
          [[other], 600]
        ],
        { 'note-1': '1' }
      ]),
      [
        'that was on when the app was started, beside a telephone in a tab',
        [
          [['chrome', 'zoom'], 1200, 'New note'],
          [['chrome'], 10],
          [['chrome'], 600]
        ],
        { 'note-1': '0' }
      ],
      ...(['phone', 'slack'] as const).map((other): [string, Step[], Record<string, string>] => [
        `in a browser, though ${other} was opened nearer to "New note" and is left long before it`,
        [[['chrome'], 30], [['chrome', other], 900, 'New note'], [['chrome'], 10], [['chrome'], 600], ...AFTERWARDS],
        { 'note-1': '123' }
      ]),
      [
        'that is a talk with colleagues, beside a telephone in a tab, and not the next one',
        [
          [['firefox'], 900],
          [['firefox', 'slack'], 300, 'New note'],
          [['firefox'], 60],
          [['firefox', 'zoom'], 600],
          [['firefox'], 60]
        ],
        { 'note-1': '1' }
      ],
      [
        'whose app changes the headset beside a telephone in a tab',
        [
          [['zoom'], 600, 'Take notes'],
          [['zoom', 'chrome'], 300],
          [['chrome'], 3],
          [['zoom', 'chrome'], 600],
          [['chrome'], 10],
          [['chrome'], 60]
        ],
        { 'note-1': '0123' }
      ],
      [
        'that a browser hands over to its app',
        [[['chrome'], 4, 'Take notes'], [['chrome', 'zoom'], 4], [['zoom'], 600], ...AFTERWARDS],
        { 'note-1': '012' }
      ],
      [
        'of which two notes are taken',
        [[['zoom'], 600, 'Take notes'], [['zoom'], 10, 'New note'], [['zoom'], 600], ...AFTERWARDS],
        { 'note-1': '0', 'note-2': '12' }
      ],
      [
        'beside which an app on no list waits all day',
        [
          [['phone'], 600],
          [['phone'], 20, 'New note'],
          [['phone', 'zoom'], 600],
          [['phone'], 10],
          [['phone'], 60]
        ],
        { 'note-1': '12' }
      ],
      [
        'beside a telephone in another browser',
        [
          [['firefox'], 600],
          [['firefox', 'chrome'], 600, 'New note'],
          [['firefox'], 10],
          [['firefox'], 60]
        ],
        { 'note-1': '1' }
      ],
      [
        'of which notes are taken late',
        [[['zoom'], 1200], [['zoom'], 60, 'New note'], [['zoom', 'chrome'], 100], [['zoom'], 600], ...AFTERWARDS],
        { 'note-1': '123' }
      ],
      [
        'of which notes are taken late, when a browser has just begun to share something',
        [[['zoom'], 600], [['zoom', 'chrome'], 30, 'New note'], [['zoom'], 600], ...AFTERWARDS],
        { 'note-1': '12' }
      ],
      [
        'of which notes are taken late, before somebody sends a voice message',
        [[['chrome'], 1200], [['chrome'], 60, 'New note'], [['chrome', 'slack'], 40], [['chrome'], 600], ...AFTERWARDS],
        { 'note-1': '123' }
      ],
      [
        'of which notes are taken late, before a colleague calls for a moment',
        [[['chrome'], 1200], [['chrome'], 60, 'New note'], [['chrome', 'teams'], 50], [['chrome'], 600], ...AFTERWARDS],
        { 'note-1': '123' }
      ],
      [
        'in which somebody sends a voice message',
        [[['chrome'], 600, 'Take notes'], [['chrome', 'slack'], 10], [['chrome'], 600], ...AFTERWARDS],
        { 'note-1': '012' }
      ],
      [
        'before which the user talks to colleagues',
        [[['slack'], 120], [['slack', 'chrome'], 20, 'New note'], [['chrome'], 600], ...AFTERWARDS],
        { 'note-1': '12' }
      ],
      [
        'that is joined soon after a talk with colleagues',
        [[['slack'], 120, 'New note'], [[], 20], [['zoom'], 600], ...AFTERWARDS],
        { 'note-1': '012' }
      ],
      [
        'of which notes are wanted during a voice message',
        [[['chrome'], 20], [['chrome', 'slack'], 10, 'New note'], [['chrome'], 600], ...AFTERWARDS],
        { 'note-1': '12' }
      ],
      [
        'that goes on in its app after 20 seconds in the browser’s lobby',
        [[['chrome'], 20, 'Take notes'], [[], 8], [['zoom'], 600], ...AFTERWARDS],
        { 'note-1': '012' }
      ],
      [
        'of which notes are taken late, before a colleague calls',
        [[['chrome'], 400], [['chrome'], 60, 'New note'], [['chrome', 'slack'], 70], [['chrome'], 600], ...AFTERWARDS],
        { 'note-1': '123' }
      ],
      [
        'that is made once more, since the line was bad',
        [[['zoom'], 8, 'Take notes'], [[], 8], [['zoom'], 600], ...AFTERWARDS],
        { 'note-1': '012' }
      ],
      [
        'that is a short talk with colleagues, and not the next one',
        [
          [['slack'], 50, 'Take notes'],
          [[], 120],
          [['zoom'], 600]
        ],
        { 'note-1': '0' }
      ],
      [
        'that is a long talk with colleagues, of which notes are taken late, when a browser shares something',
        [[['slack'], 600], [['slack'], 60, 'New note'], [['slack', 'chrome'], 200], [['slack'], 600], ...AFTERWARDS],
        { 'note-1': '123' }
      ],
      ...(
        [
          ['slack', 'chrome'],
          ['slack', 'zoom'],
          ['chrome', 'firefox'],
          ['chrome', 'zoom']
        ] as const
      ).map(([own, other]): [string, Step[], Record<string, string>] => [
        `in ${own}, of which notes are taken late, though ${other} is at the microphone for long and lets go`,
        [[[own], 180], [[own], 120, 'New note'], [[own, other], 700], [[own], 600], ...AFTERWARDS],
        { 'note-1': '123' }
      ]),
      [
        'at a table, where somebody dictates into a web page',
        [
          [[], 30, 'New note'],
          [['chrome'], 8],
          [[], 600]
        ],
        { 'note-1': '012' }
      ],
      [
        'at a table, where somebody sends voice messages',
        [
          [[], 30, 'New note'],
          [['slack'], 3],
          [[], 600],
          [['zoom'], 40],
          [['phone'], 40],
          [[], 600]
        ],
        { 'note-1': '012345' }
      ]
    ]
  ]
])('keeps %s', (_kind, table) => {
  it.each(table)('%s', async (_what, steps, transcripts) => {
    await computer.followMeetings()
    expect(await play(steps)).toEqual(transcripts)
  })
})

it.each<[what: string, putAway: () => void]>([
  ['at once', () => mic.unplug()],
  ['too late', () => void (mic.isPluggedIn = false)]
])('keeps the next customer out of the last one’s meeting when the recorder misses the headset %s', async (_, putAway) => {
  await computer.setInCall(true)
  await computer.pressTakeNotes('first')
  await pass(30 * SECOND)
  await say('First customer')
  await computer.setInCall(false)
  putAway()
  await pass(MINUTE)
  mic.isPluggedIn = true
  await computer.setInCall(true)
  await pass(10 * SECOND)
  await say('Next customer')
  expect([computer.waitsFor, mic.isOpen, computer.transcripts]).toEqual([undefined, false, { first: ['First customer'] }])
})

it('offers the next call as one of its own while the last one is not written down yet', async () => {
  await computer.followMeetings({ id: 'first', from: -1, to: 30 })
  computer.setOnline(false)
  await computer.setInCall(true)
  notices.press()
  await pass(MINUTE)
  await say('First')
  await computer.setInCall(false)
  computer.hold('chrome')
  await pass(10 * SECOND)
  expect(notices.titles).toContain('Meeting detected')
})

it('offers notes of what is being recorded to nobody who begins with "New note" and joins then, but of the next call', async () => {
  await computer.followMeetings()
  await computer.pressNewNote()
  await pass(10 * SECOND)
  await computer.setInCall(true)
  await pass(30 * SECOND)
  expect([mic.isOpen, notices.titles]).toEqual([true, []])
  await computer.setInCall(false)
  await pass(4 * SECOND)
  await computer.setInCall(true)
  expect(notices.titles).toEqual(['Meeting detected'])
})

it('offers the next call in the same app, also a moment after one that is not recorded, and none in an app on no list', async () => {
  await computer.followMeetings()
  await play([
    [['phone'], 100],
    [['zoom'], 600],
    [[], 3],
    [['zoom'], 600]
  ])
  expect(notices.titles).toHaveLength(2)
})

it.each([0.2, 6])('offers a call that the calendar knows %d minutes after "New note", and records it apart', async (minutes) => {
  await computer.followMeetings({ id: 'demo', from: minutes + 3, to: 60 })
  await computer.pressNewNote()
  await pass(minutes * MINUTE)
  await computer.setInCall(true)
  expect(notices.titles).toEqual(['demo'])
  notices.press()
  await pass(SECOND)
  await say('Hello')
  expect(computer.transcripts).toEqual({ demo: ['Hello'] })
})

it.each<[what: string, before: App[], overlap: number]>([
  ['to which nobody came', [], 3],
  ['whose call, in an app, was left in silence', ['zoom'], 20],
  ['whose call, in an app, was left in silence just then', ['zoom'], 3]
])('offers the call that begins when a recording ends by the calendar, of a meeting %s', async (_, before, overlap) => {
  await computer.followMeetings({ id: 'haldane', from: 0, to: 11 })
  computer.hold(...before)
  await pass(7 * MINUTE)
  await computer.pressTakeNotes('haldane')
  await pass(4 * MINUTE - 5 * SECOND)
  computer.hold(...before, 'chrome')
  await pass(overlap * SECOND)
  computer.hold('chrome')
  await pass(20 * SECOND)
  notices.press()
  await pass(SECOND)
  await say('Hello')
  expect(computer.transcripts).toEqual({ 'note-1': ['Hello'] })
})

it.each<[what: string, steps: Step[]]>([
  [
    'is left first',
    [
      [['zoom'], 30],
      [[], 10],
      [['teams'], 600]
    ]
  ],
  [
    'is left first, in the same app',
    [
      [['zoom'], 30],
      [[], 10],
      [['zoom'], 600]
    ]
  ],
  [
    'is left for a moment only, in the same app',
    [
      [['zoom'], 30],
      [[], 3],
      [['zoom'], 600]
    ]
  ],
  [
    'overruns',
    [
      [['zoom'], 300],
      [[], 10],
      [['chrome'], 600]
    ]
  ],
  [
    'is left later',
    [
      [['zoom'], 10],
      [['zoom', 'chrome'], 100],
      [['chrome'], 600]
    ]
  ]
])('records the next meeting from its reminder on, when the call before %s', async (_, steps) => {
  await computer.followMeetings({ id: 'first', from: 0, to: 30 }, { id: 'second', from: 30, to: 60 })
  await computer.setInCall(true)
  notices.press()
  await pass(28.5 * MINUTE)
  expect(notices.titles).toEqual(['first', 'first', 'second'])
  // "Join meeting"
  notices.press()
  expect(await play([...steps, ...AFTERWARDS])).toEqual({ second: '012' })
  expect(notices.titles).toHaveLength(3)
})

it.each<[what: string, first: App, seconds: number, steps: Step[]]>([
  [
    'a recorded one in a browser still overruns for minutes',
    'chrome',
    600,
    [
      [['chrome'], 150],
      [[], 10],
      [['zoom'], 600]
    ]
  ],
  [
    'one of which nobody wanted notes still overruns for minutes',
    'chrome',
    600,
    [
      [['chrome'], 150],
      [[], 10],
      [['zoom'], 600]
    ]
  ],
  [
    'one in an app has just begun',
    'zoom',
    20,
    [
      [['zoom'], 10],
      [['zoom', 'teams'], 10],
      [['teams'], 600]
    ]
  ],
  [
    'one in the same app, of which nobody wanted notes, has just begun',
    'zoom',
    28,
    [
      [['zoom'], 8],
      [[], 7],
      [['zoom'], 600]
    ]
  ]
])('records the call into which “Join meeting” leads while %s', async (what, first, seconds, steps) => {
  await computer.followMeetings({ id: 'planned', from: seconds / 60 + 2, to: 60, provider: 'Microsoft Teams' })
  computer.hold(first)
  await pass(2 * SECOND)
  if (!what.includes('nobody')) notices.press()
  await pass(seconds * SECOND)
  notices.press()
  expect((await play([...steps, ...AFTERWARDS])).planned).toBe('012')
})

it('offers the next call as soon as the last one is left, though that overlapped it', async () => {
  await computer.followMeetings()
  await computer.setInCall(true)
  notices.press()
  await pass(10 * MINUTE)
  computer.hold('zoom', 'chrome')
  await pass(20 * SECOND)
  computer.hold('chrome')
  await pass(2.5 * SECOND)
  expect(notices.titles).toHaveLength(2)
})

it('takes a call that goes on from the browser in its app for the same meeting, also half a minute later', async () => {
  await computer.followMeetings({ id: 'haldane', from: 0, to: 60 })
  computer.hold('chrome')
  await pass(2 * SECOND)
  notices.press()
  await pass(50 * SECOND)
  computer.hold()
  await pass(30 * SECOND)
  computer.hold('zoom')
  await pass(60 * SECOND)
  await say('Hello')
  expect([notices.titles.includes('Meeting detected'), computer.transcripts]).toEqual([false, { haldane: ['Hello'] }])
})

it('offers the call of the second of two meetings at the same time as that one’s, when the first was recorded and left', async () => {
  await computer.followMeetings({ id: 'first', from: 0, to: 60 }, { id: 'second', from: 5, to: 60 })
  await computer.setInCall(true)
  notices.press()
  await pass(MINUTE)
  await computer.setInCall(false)
  // The first one’s start is nearer.
  await pass(MINUTE)
  notices.clear()
  await computer.setInCall(true)
  expect(notices.titles).toEqual(['second'])
})

it.each<[what: string, app: App, seconds: number, length: number, said: string]>([
  ['while the last call is on in the same browser', 'chrome', 600, 600, '0'],
  // The last one may only have overrun, so the recording waits a minute for the call itself, and hears the room.
  ['for a short call while the last one is on in the same browser', 'chrome', 600, 240, '01'],
  ['by somebody who is in the call already', 'zoom', 15, 600, '0'],
  ['by somebody who is in a short call already', 'zoom', 15, 240, '0'],
  ['by somebody who is in a short call already, in a browser', 'chrome', 40, 240, '0']
])('keeps the next customer out of what “Join meeting” began %s', async (_, app, seconds, length, said) => {
  await computer.followMeetings({ id: 'planned', from: seconds / 60 + 2, to: 60, provider: 'Google Meet' })
  computer.hold(app)
  await pass((seconds + 4) * SECOND)
  notices.press()
  expect(
    await play([
      [[app], length],
      [[], 20],
      [['chrome'], 300]
    ])
  ).toEqual({ planned: said })
})

it('keeps the next customer’s first words out of the last one’s meeting', async () => {
  await computer.followMeetings()
  await play([[['zoom'], 600, 'Take notes']])
  computer.hold('zoom', 'chrome')
  await pass(20 * SECOND)
  computer.hold('chrome')
  await pass(2 * SECOND)
  await say('Our bank refused the loan')
  expect(computer.transcripts).toEqual({ 'note-1': ['0'] })
})

it.each<[app: App, title: string, secondsLater: number, length: number]>([
  ['chrome', 'Meeting detected', 30, 600],
  ['zoom', 'haldane', 8, 600],
  ['chrome', 'Meeting detected', 30, 40],
  ['zoom', 'haldane', 8, 40]
])(
  'offers a call in %s as “%s” when the meeting was recorded in Zoom and left %d seconds before, after %d',
  async (app, title, secondsLater, length) => {
    await computer.followMeetings({ id: 'haldane', from: 0, to: 60 })
    await computer.setInCall(true)
    notices.press()
    await pass(length * SECOND)
    // Its last words are written down for so long.
    mic.lastWords = new Promise((resolve) => setTimeout(resolve, 20 * SECOND))
    await computer.setInCall(false)
    await pass(secondsLater * SECOND)
    computer.hold(app)
    await pass(4 * SECOND)
    expect(notices.titles.at(-1)).toBe(title)
    expect(notices.titles).toHaveLength(3)
  }
)

/** The calls of each day, with the seconds from their end until the next is joined. Before zero, that is joined before the end. */
const DAYS: [app: App, pause: number][][] = [
  [
    ['zoom', 2],
    ['chrome', 5],
    ['zoom', -20],
    ['chrome', -20],
    ['teams', 10],
    ['zoom', 30],
    ['teams', 3],
    ['firefox', 60]
  ],
  [
    ['teams', -90],
    ['zoom', -5],
    ['teams', 6],
    ['teams', 15],
    ['chrome', 2],
    ['firefox', -45],
    ['chrome', 20],
    ['zoom', 60]
  ],
  [
    ['slack', 4],
    ['zoom', -200],
    ['slack', -3],
    ['chrome', 8],
    ['chrome', 30],
    ['zoom', 2],
    ['chrome', -60],
    ['teams', 60]
  ]
]
const PROVIDERS: Partial<Record<App, string>> = { zoom: 'Zoom', teams: 'Microsoft Teams', chrome: 'Google Meet', firefox: 'Google Meet' }
const CALL_LENGTH = 20 * 60
const NIGHT = 14 * 60 * 60

it.each([
  ['that nobody has planned', false],
  ['of the calendar', true]
])('keeps each sentence in its own meeting on days full of calls %s', async (_, isPlanned) => {
  const calls: { app: App; from: number; to: number }[] = []
  const evenings: number[] = []
  let end = 0
  for (const day of DAYS) {
    for (const [app, pause] of day) {
      calls.push({ app, from: end, to: end + CALL_LENGTH })
      end += CALL_LENGTH + pause
    }
    evenings.push(end)
    end += NIGHT
  }
  const planned = calls.map(({ app, from, to }, index) => ({ id: `call ${index}`, from: from / 60, to: to / 60, provider: PROVIDERS[app] }))
  await computer.followMeetings(...(isPlanned ? planned.filter(({ provider }) => provider) : []))

  const said: string[][] = calls.map(() => [])
  let [call, since] = [calls[0], 0]
  for (let now = 0; now < end; now++) {
    if (evenings.includes(now)) {
      computer.sleep(NIGHT * SECOND)
      now += NIGHT
    }
    const on = calls.filter(({ from, to }) => from <= now && now < to)
    computer.hold(...on.map(({ app }) => app))
    await pass(SECOND)
    // The user takes notes as soon as that is offered, after a night by the meeting's reminder.
    if (notices.shown.some(({ source, actions }) => source === 'meeting_detection' || actions[0]?.params?.hasMeetingUrl === 'false'))
      notices.press()
    if (on[0] !== call) [call, since] = [on[0], now]
    // Nobody speaks before notes can be taken.
    if (now % 60 > 0 || now - since < 10) continue
    mic.say(`${now}`)
    if (call) said[calls.indexOf(call)]!.push(`${now}`)
  }
  expect(Object.values(computer.transcripts)).toEqual(said)
})

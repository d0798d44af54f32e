import { expect, it } from 'vitest'
import { splitSentences } from '../language/sentences.ts'
import { summarise } from './summarise.ts'
import { heardCalls } from './test-support/heard-calls.ts'

/** Lines such as "Ada: Hello". Who is called S sells. */
const said = (...lines: string[]) =>
  lines.map((line, index) => {
    const [speaker = '', text = ''] = line.split(': ')
    return { speaker, text, startMs: index * 1000, isBuyer: speaker !== 'S' }
  })

it.each([
  [
    'discovery',
    /driver|budget/i,
    [
      /^Budget: .*forty thousand/,
      /^Who decides: .*finance director/,
      /^Timing: .*start in march/,
      /^Objection: .*cheaper/,
      /by hand/,
      /eighty five/
    ],
    [/proposal by Wednesday/]
  ],
  ['price', /price/i, [/^Objection: .*too expensive/, /fifteen percent/, /twenty four thousand/, /^Who decides: .*legal team/], [/offer/]],
  ['complaint', /refund|contract/i, [/down for three hours/, /cancel the contract/, /refund/], [/report by tomorrow/, /phone number/]],
  ['demo', /planner|driver|phone/i, [/^Objection: .*cannot buy/, /twelve thousand euros/, /fifty five/], [/our engineers/, /Wednesday/]]
] as const)('finds in a %s call what the seller has to know', (name, title, points, steps) => {
  const summary = summarise(said(...heardCalls[name].trim().split('\n')))
  expect(summary.title).toMatch(title)
  const keyPoints = summary.keyPoints.map(({ about = '', text }) => `${about}: ${text}`)
  for (const point of points) expect(keyPoints).toContainEqual(expect.stringMatching(point))
  for (const step of steps)
    expect(summary.nextSteps).toContainEqual(expect.objectContaining({ text: expect.stringMatching(step) as string }))
  const all = [...summary.keyPoints, ...summary.nextSteps].map(({ text }) => text).join('\n')
  expect(all).not.toMatch(
    /good to meet|weekend|the lake|go ahead|thanks for joining|twenty minutes|very sorry|who decides|how many|my screen/i
  )
})

it('takes what a seller tells of others for no news of this customer, who is heard beside a long speech', () => {
  const { gist, keyPoints, nextSteps } = summarise(
    said(
      'S: Let me quickly introduce us. We have 400 customers in 12 countries. Last year one hospital saved 200,000 euros.',
      'B: No problem at all.',
      'S: Most customers have a budget of 20,000 euros and start in January. It takes 3 days for 50 people. We have 9 offices in 4 countries.',
      'S: The small package is 500 euros a month. The next one is 900 euros a month. The large one is 4,000 euros a month.',
      'B: We only have 30 drivers and each of them loses ten minutes.',
      'B: We would be happy to sign for two years.',
      "S: I'll get you a quote by Tuesday."
    )
  )
  expect(gist).not.toMatch(/Budget|Timing/)
  expect(keyPoints.flatMap(({ about }) => about ?? [])).toEqual([])
  expect(keyPoints.filter(({ isBuyer }) => isBuyer).map(({ text }) => text)).toEqual([
    'We only have 30 drivers and each of them loses ten minutes.',
    'We would be happy to sign for two years.'
  ])
  expect(nextSteps.map(({ text }) => text)).toEqual(["I'll get you a quote by Tuesday."])
})

it('finds the topics, the sentences about them and what was promised', () => {
  const summary = summarise(
    said(
      'Ada Bell: Hello Ben. How are you?',
      'Ben Ruiz: Fine, thanks. Our night shifts are hard to plan, and each night shift needs a nurse.',
      'Ada Bell: How many people work at night?',
      'Ben Ruiz: We have 40 people for the night shift. Ada, can you send me the price?',
      "Ada Bell: Sure. I'll send the price list tomorrow, Ben. Could you call me then?"
    )
  )
  expect(summary.title).toBe('Night shifts and price')
  expect(summary.speakers).toEqual(['Ada Bell', 'Ben Ruiz'])
  expect(summary.keyPoints.map(({ text }) => text)).toEqual([
    'Our night shifts are hard to plan, and each night shift needs a nurse.',
    'We have 40 people for the night shift.'
  ])
  // The request for the price is met by the promise.
  expect(summary.nextSteps.map(({ text }) => text)).toEqual(["I'll send the price list tomorrow, Ben.", 'Could you call me then?'])
})

it('hears where a question or a promise begins without punctuation, and where none does', () => {
  const split = (text: string) => splitSentences({ text }).map((sentence) => sentence.text)
  expect(split('That could work does that include the training.')).toEqual(['That could work', 'does that include the training.'])
  expect(split('My concern is the data where is it stored.')).toEqual(['My concern is the data', 'where is it stored.'])
  expect(split('We keep it for two years I will send you the rules.')).toEqual(['We keep it for two years', 'I will send you the rules.'])
  expect(split('That sounds better can you send me that.')).toEqual(['That sounds better', 'can you send me that.'])
  for (const text of [
    'If it works I will sign.',
    'Our team has that I will ask them.',
    'When can you give me an answer.',
    'That is what we can do.'
  ]) {
    expect(split(text)).toEqual([text])
  }
})

it('takes the answer to a pleasant question for no point, however little else was said', () => {
  const lines = ['S: Good to hear you how was your holiday.', 'B: It was lovely thank you we were in the mountains.']
  expect(summarise(said(...lines, 'S: I see.', 'B: The foremen write everything on paper.')).keyPoints.map(({ text }) => text)).toEqual([
    'The foremen write everything on paper.'
  ])
})

it('takes leave to ask for no next step', () => {
  expect(summarise(said('B: I have one more question about the data.', 'S: Please ask.', 'S: I will ask Ida.')).nextSteps).toMatchObject([
    { text: 'I will ask Ida.' }
  ])
})

it('keeps what was typed, also without a figure or with nothing else', () => {
  const notes = ['Must work with their clocks!', '80k, April', 'ok']
  expect(summarise(said('B: Fine.'), { notes, accounts: [] }).noted).toEqual(notes.slice(0, 2))
})

it.each([
  ['what a recogniser wrote without punctuation', ['A: the budget is set', 'B: so the budget stays'], {}, 'Budget'],
  ['the subject that somebody announced', ['A: Okay let us talk about the trade fair in April.', 'B: I write the text.'], {}, 'Trade fair'],
  ['another language', ['A: Der Vertrag ist fertig'], {}, 'Der Vertrag ist fertig'],
  ['hardly a word', ['A: Hello can you hear me.', 'B: Yes please.'], {}, 'Short call'],
  [
    'the first line of the notes',
    ['A: the budget is set', 'B: so the budget stays'],
    { notes: ['Call with Ida :tada: :+1:', 'Budget'] },
    'Call with Ida'
  ],
  ['the customer', ['A: the budget is set', 'B: so the budget stays'], { accounts: ['Oakrow'] }, 'Oakrow: budget']
])('takes a title from %s', (_, lines, background, title) => {
  expect(summarise(said(...lines), { notes: [], accounts: [], ...background }).title).toBe(title)
})

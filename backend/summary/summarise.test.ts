import { expect, it } from 'vitest'
import { summarise } from './summarise.ts'

const said = (...lines: string[]) =>
  lines.map((line, index) => {
    const [speaker = '', text = ''] = line.split(': ')
    return { speaker, text, startMs: index * 1000 }
  })

it('finds the topics, the sentences about them and what was promised', () => {
  const summary = summarise(
    said(
      'Ada Bell: Hello Ben. How are you?',
      'Ben Ruiz: Fine, thanks. Our night shifts are hard to plan, and each night shift needs a nurse.',
      'Ada Bell: How many people work at night?',
      'Ben Ruiz: We have 40 people for the night shift. Ada, can you send me the price?',
      "Ada Bell: Sure. I'll send the price list tomorrow, Ben."
    )
  )
  expect(summary.title).toBe('Night shifts and price')
  expect(summary.speakers).toEqual(['Ada Bell', 'Ben Ruiz'])
  expect(summary.keyPoints.map(({ text }) => text)).toEqual([
    'Our night shifts are hard to plan, and each night shift needs a nurse.',
    'We have 40 people for the night shift.'
  ])
  expect(summary.nextSteps.map(({ speaker, startMs }) => [speaker, startMs])).toEqual([
    ['Ben Ruiz', 3000],
    ['Ada Bell', 4000]
  ])
})

it('takes no small talk and no question for a key point, without punctuation either', () => {
  const lines = [
    'A: Hi Anna thanks for taking the time.',
    'B: We get forty invoices a week without an order.',
    'A: So who looks at those invoices then.',
    'A: Our tool finds the order of most invoices.'
  ]
  expect(summarise(said(...lines)).keyPoints.map(({ startMs }) => startMs)).toEqual([1000, 3000])
})

it.each([
  ['what a recogniser wrote without punctuation', ['A: the budget is set', 'B: so the budget stays'], 'Budget'],
  ['another language', ['A: Der Vertrag ist fertig'], 'Der Vertrag ist fertig'],
  ['one word', ['A: Okay.'], 'Okay.'],
  ['silence', [], '']
])('takes a title even from %s', (_, lines, title) => {
  expect(summarise(said(...lines)).title).toBe(title)
})

/*
 * Feeds short dialogues and four recognised calls to summarise and checks which sentences it
 * quotes, and in which part of the summary. The helper said turns lines into sentences, and
 * quotesOf reduces the summary of them to plain texts. Where a reply or the request behind a
 * promise matters, a test calls summarise itself, since quotesOf drops all but the text.
 */
import { expect, it } from 'vitest'
import { contextOf, sentencesIn } from '../language/sentences.ts'
import { summarise, type Summary } from './summarise.ts'
import { heardCalls } from './test-support/heard-calls.ts'

/** Lines such as "Ada: Hello". Who is called S or T sells. */
const said = (lines: string[]) => {
  // The capturing group makes split keep all that follows the first colon and space as one text:
  // "S: Who signs?" gives "S" and "Who signs?". Lines start a second apart and last no time.
  const transcript = lines.map((line, index) => {
    const [speaker = '', text = ''] = line.split(/: (.*)/)
    const times = { startMs: index * 1000, endMs: index * 1000 }
    return { id: String(index), recordingId: 'r', speaker, text, ...times, isBuyer: !/^[ST]$/.test(speaker) }
  })
  // One line can give several sentences, each quoted for itself, as in the row with the 30
  // drivers.
  return sentencesIn(transcript)
}
const quotesOf = (lines: string[]) =>
  Object.fromEntries(
    Object.entries(summarise(said(lines))).map(([part, quotes]) => [part, quotes.map(({ text }: { text: string }) => text)])
  )

// A row holds a title, the dialogue and the parts that must be filled. Key points need not keep
// the order of speech: "The old one is too slow." is said last but expected first. The speaker
// matters: the seller's 400 customers are left out, while between S and T, where nobody is a
// buyer, the complaint about the stand counts. So does what came before: "Yes." gives nothing
// after "Would you like one?", but "Of course." after "Please send me a quote." is a next step.
it.each<[string, string[], Partial<Record<keyof Summary, string[]>>]>([
  ['who decides', ['S: Who signs?', 'B: Helen signs the contract, not me.'], { keyPoints: ['Helen signs the contract, not me.'] }],
  [
    'a sum in the same breath as a question, also after a greeting',
    ['S: How are you.', 'B: Fine thanks we have forty thousand for this what does the training cost.'],
    { questions: ['Fine thanks we have forty thousand for this what does the training cost.'] }
  ],
  [
    'complaints, figures and wishes of the other side only',
    ['S: We have 400 customers.', 'B: We only have 30 drivers. We need a planner. The old one is too slow.'],
    { keyPoints: ['The old one is too slow.', 'We only have 30 drivers.', 'We need a planner.'] }
  ],
  [
    'what either side promised, but no threat and nothing that is done at once',
    [
      'S: I will share my screen.',
      "S: I'll send the offer by Friday.",
      'B: If it breaks again we will cancel.',
      "B: Good. I'll ask our lawyer.",
      'S: Can you write that down?',
      'B: Will do.'
    ],
    { nextSteps: ["I'll send the offer by Friday.", "I'll ask our lawyer.", 'Will do.'], keyPoints: ['If it breaks again we will cancel.'] }
  ],
  [
    'everybody in a meeting of the team',
    ['S: What about the fair?', 'T: It costs nine thousand.', 'T: The stand is too small.'],
    { questions: ['What about the fair?'], keyPoints: ['The stand is too small.'] }
  ],
  [
    'what fits nowhere, and of small talk nothing',
    ['S: How was your weekend?', 'B: Lovely, we went to the lake.', 'B: The foremen write everything on paper.'],
    { others: ['The foremen write everything on paper.'] }
  ],
  [
    'short questions, and short answers to who decides',
    ['B: How much is it?', 'S: Forty nine euros a month.', 'S: Who decides?', 'B: Me.'],
    { questions: ['How much is it?'], keyPoints: ['Me.'] }
  ],
  [
    'a yes to a request, and none to an offer',
    ['S: Would you like one?', 'B: Yes.', 'B: Can you do better than that?', 'S: Yes.', 'B: Please send me a quote.', 'S: Of course.'],
    { questions: ['Can you do better than that?'], nextSteps: ['Of course.'] }
  ],
  [
    'what decides everything, however short',
    ['S: So?', 'B: We go with another vendor.', 'B: The login is broken', 'B: The answer is no', 'S: May I call again in May?', 'B: No.'],
    { keyPoints: ['We go with another vendor.', 'The login is broken', 'The answer is no', 'No.'] }
  ],
  [
    'a yes and a no in passing, also as a recogniser hears them',
    ['B: Hi Mara yes we take it.', 'B: It is a no for this year.', 'B: We stay with what we have.', 'B: Their app is blank.'],
    { keyPoints: ['It is a no for this year.', 'We stay with what we have.', 'Their app is blank.', 'Hi Mara yes we take it.'] }
  ],
  [
    'a date that was agreed on, and no mere figure of speech as a promise',
    [
      'S: How about Thursday at two.',
      'B: Works for me.',
      'S: I send you the contract.',
      'S: I would have to check that with my boss.',
      'B: Do that.',
      'S: I will get back to you by the fifteenth.',
      'B: I will believe it when I see it.'
    ],
    {
      nextSteps: [
        'Works for me.',
        'I send you the contract.',
        'I would have to check that with my boss.',
        'I will get back to you by the fifteenth.'
      ]
    }
  ],
  [
    'neither praise nor courtesy as a complaint',
    ["B: No problem at all, I can't complain.", 'B: Sure, why not.', 'B: You too.', 'B: That is not bad.', "B: I don't know yet."],
    {}
  ],
  ['the only thing that was said', ['S: Did the invoice arrive?', 'B: Yes, we paid yesterday.'], { others: ['Yes, we paid yesterday.'] }]
])('quotes %s', (_, lines, parts) => {
  // The row's parts replace the empty ones, so a part that a row leaves out must be empty, and the
  // row with {} demands that nothing is quoted at all.
  expect(quotesOf(lines)).toEqual({ keyPoints: [], questions: [], nextSteps: [], others: [], ...parts })
})

it('ends a question with its answer, however short, once the asker goes on', () => {
  const lines = ['B: Is there a minimum term?', 'S: No.', 'B: Then I would like to see a contract.', 'S: I will send it over today.']
  const { questions, nextSteps } = summarise(said(lines))
  expect(questions.map(({ reply }) => reply?.text)).toEqual(['No.'])
  // The length of the array is compared too, so the promise must be the only next step.
  expect(nextSteps).toMatchObject([{ text: 'I will send it over today.', asked: undefined }])
})

// The second sentence of the seller's turn must neither join the quote nor replace the request as
// its context.
it('quotes a promise in a word with what was asked for, whatever follows it', () => {
  const [promise] = summarise(said(['B: Please call Kofi today.', 'S: Will do. The planners of the night shift like the pilot.'])).nextSteps
  expect([promise?.text, contextOf(promise!)?.text]).toEqual(['Will do.', 'Please call Kofi today.'])
})

it('keeps the sums of a long call', () => {
  // Thirty needs with a figure each, from 20 people in plant 0 to 49 in plant 29, compete with the
  // one sum, which comes last.
  const plants = Array.from(
    { length: 30 },
    (_, plant) => `B: We need a better plan for the ${plant + 20} people of the night shift in plant ${plant}.`
  )
  expect(quotesOf([...plants, 'B: We pay eight hundred a month.']).keyPoints).toContain('We pay eight hundred a month.')
})

it.each([
  ['discovery', [/by hand/, /eighty five/, /forty thousand/, /start in march/, /cheaper/], [/proposal by Wednesday/]],
  ['price', [/too expensive/, /twenty two thousand/], [/legal team/, /by next Friday/, /this afternoon/]],
  ['complaint', [/nobody answered/, /cancel the contract/, /expect a refund/], [/report by tomorrow/, /about the refund/]],
  ['demo', [/cannot buy it/, /twelve thousand euros/, /over fifty five/], [/our engineers/, /Wednesday/]]
] as const)('quotes from a %s call, as a recogniser heard it, what the seller has to know', (name, points, steps) => {
  // Without trim, a blank first or last line would become a turn of a speaker with an empty name,
  // who counts as a buyer.
  const { keyPoints = [], nextSteps = [] } = quotesOf(heardCalls[name].trim().split('\n'))
  for (const point of points) expect(keyPoints).toContainEqual(expect.stringMatching(point))
  for (const step of steps) expect(nextSteps).toContainEqual(expect.stringMatching(step))
  // The loops above allow further quotes, so this check is what keeps greetings, small talk and
  // the running of the call itself out of both parts.
  expect([...keyPoints, ...nextSteps].join('\n')).not.toMatch(/good to meet|the lake|go ahead|twenty minutes|my screen/i)
})

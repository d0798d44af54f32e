/*
 * Follows questions from the composer to the answer on the page and to what the backend has
 * recorded, covering stopping, approval, reloading, the quick chat in a meeting and the keyboard.
 * One signed-in app and page serve all the tests, so each begins where the last one has left the
 * page. Some tests put a generator of their own in the assistant's place, and a hook puts the
 * usual one back after each test. `ask` only sends, and `isAnswered` waits for the result, which
 * leaves room to stop or reload in between.
 */
import type { Locator } from 'playwright-core'
import { afterEach, expect, it } from 'vitest'
import { assistant } from '../backend/assistant/assistant.ts'
import { stageOf } from '../backend/assistant/wording.ts'
import { transcriptOf } from '../backend/meetings/transcript.ts'
import { openHomePage } from './support/open-home-page.ts'
import { openMeeting, planMeeting } from './support/planned-meeting.ts'
import { recordSoundOnly } from './support/record-sound-only.ts'
import { eventually } from './support/running-app.ts'
import { startSignedInApp } from './support/signed-in-app.ts'

const { backend, sound, page } = await startSignedInApp()
// Runs after a failed test too, so a counting assistant is not handed on to the next one. `void`
// keeps the assigned function from becoming the hook's return value.
afterEach(() => void (backend.chatRooms.assistant = assistant))

const button = (name: string | RegExp) => page.getByTestId('dock-shell').getByRole('button', { name, exact: true })
const composer = () => page.getByRole('textbox', { name: 'Ask Kiroa', exact: true })
const answers = () => page.locator('[data-role=assistant]')
const lastAnswer = () => answers().last().innerText()
const untilIdle = () => page.getByText('Generating…').waitFor({ state: 'detached' })
const latestChat = () => backend.records.of('chat').all().at(-1)!
const stageOfDeal = (name: string) =>
  stageOf(
    backend.records
      .of('pipeline')
      .all()
      .find(({ display_name }) => display_name.startsWith(name))!
  )

/**
 * Waits only until the question stands on the page, not for its answer.
 */
async function ask(question: string): Promise<void> {
  await composer().click()
  await page.keyboard.type(question)
  await page.keyboard.press('Enter')
  await page.locator('[data-role=user]').getByText(question).waitFor()
}

/**
 * Looks at the last answer alone, so the same words in an earlier one do not count, and then waits
 * until generating has ended.
 */
async function isAnswered(text: string | RegExp): Promise<void> {
  await answers().last().filter({ hasText: text }).waitFor()
  await untilIdle()
}

/** Has the assistant count aloud, until it is stopped or the function that this answers with is called. */
function countAloud(): () => void {
  let isCounting = true
  // The generator reads the flag before each number. Once it is cleared, the loop ends by itself,
  // and "enough" and the end of the text still follow, so the answer is finished and not cut off.
  backend.chatRooms.assistant = function* () {
    yield { type: 'text-start', id: 'count' }
    for (let number = 1; isCounting; number++) yield { type: 'text-delta', id: 'count', delta: `${number} ` }
    yield { type: 'text-delta', id: 'count', delta: 'enough' }
    yield { type: 'text-end', id: 'count' }
  }
  return () => void (isCounting = false)
}

it('answers, stops when told to, and changes a deal only after approval', async () => {
  await composer().waitFor()
  // The key puts the keyboard in the composer without a click, and the newline at the end of the
  // typed text sends it.
  await page.keyboard.press('Control+.')
  await page.keyboard.type('Show the deals.\n')
  await isAnswered('Tidewell: two warehouses')

  // The function that would end the count is dropped on purpose here: only the button may stop it.
  countAloud()
  await ask('Count for me.')
  await answers().last().getByText('1 2 3 4 5').waitFor()
  await button('Stop generating').click()
  await untilIdle()
  // The page can be idle while the backend still streams, so its room is asked as well.
  await eventually(() => !backend.chatRooms.conversation({ kind: 'chat', id: latestChat().id }).room.isStreaming)
  expect(await lastAnswer()).toContain('1 2 3 4 5')
  backend.chatRooms.assistant = assistant

  // The refusal must be recorded and leave the deal at Pilot, which the next question then starts
  // from.
  await ask('Move the Tidewell deal to Closed lost.')
  await button('Reject').click()
  await eventually(() => JSON.stringify(backend.records.of('chat_message').all()).includes('"approved":false'))
  await untilIdle()
  expect(stageOfDeal('Tidewell')).toBe('Pilot')

  // Without a stage in the question, the assistant has to ask for one. Negotiation is chosen, then
  // replaced by Proposal in words instead of an approval, so the deal should go from Pilot
  // straight to Proposal.
  await ask('Move the Tidewell deal.')
  await button('Negotiation').click()
  await button('Submit').click()
  await page.getByPlaceholder('Tell Ask Kiroa to do something else instead...').fill('Make it Proposal')
  await page.keyboard.press('Enter')
  await page.getByRole('definition').filter({ hasText: 'Proposal' }).waitFor()
  // Dismissing only puts the decision away: each time a button brings it back, and the deal is
  // still at Pilot until "Approve" is pressed.
  await button('Dismiss').click()
  await button(/^Action required/).click()
  await button('Dismiss').click()
  await button(/^Approve or reject/).click()
  expect(stageOfDeal('Tidewell')).toBe('Pilot')
  await button('Approve').click()
  await isAnswered('Done. It now reads')
  expect(stageOfDeal('Tidewell')).toBe('Proposal')
  expect(await page.getByRole('alert').count()).toBe(0)

  // The keyboard is back in the composer, which had made room for the decision.
  await page.keyboard.type('Thanks')
  expect(await composer().inputValue()).toBe('Thanks')
  await page.keyboard.press('Escape')
})

it('shows an answer whole and once when its chat is opened again in the middle of it', async () => {
  await openMeeting(page, planMeeting(backend, 'Oakrow: next steps'))
  await button('Start recording').waitFor()
  // The assistant is replaced before the question is asked, so that this answer comes from the
  // count.
  const endCount = countAloud()
  await ask('Count on.')
  // The reload must fall in the middle of the answer, with numbers already shown that have to come
  // again afterwards.
  await answers().getByText('8 9 10').waitFor()

  await page.reload()
  await composer().click()
  await answers().getByText('8 9 10').waitFor()
  await button('Stop generating').waitFor()
  endCount()
  await isAnswered('enough')
  const words = (await lastAnswer()).trim().split(/\s+/)
  // For "1 2 3 enough", leaving out one word gives three places, which become 1, 2 and 3, with
  // "enough" put at the end. A number that is lost or comes twice shifts the rest and fails the
  // comparison.
  expect(words).toEqual([...words.slice(1).map((_, index) => String(index + 1)), 'enough'])
  expect(await answers().count()).toBe(1)
  await page.keyboard.press('Escape')
})

it('has a page of its own, where one types on after a suggestion, and each question goes to its top', async () => {
  backend.chatRooms.assistant = function* () {
    yield { type: 'text-start', id: 'brief' }
    // Sixty repetitions make the answer long, so that the position of the question and the end of
    // the list can be told apart.
    yield { type: 'text-delta', id: 'brief', delta: `In short, yes. ${'All of them can come. '.repeat(60)}` }
    yield { type: 'text-end', id: 'brief' }
  }
  await page.evaluate(() => void (location.hash = '/conversations'))
  await page.getByRole('button', { name: 'New chat', exact: true }).click()
  await button('What can Ask Kiroa do?').click()
  // Typed straight after the suggestion, without a click; the words must outlast the first answer,
  // because Enter sends them only when it is finished.
  await page.keyboard.type('And on Monday?')
  await isAnswered('In short, yes.')
  await page.keyboard.press('Enter')
  await expect.poll(() => answers().count()).toBe(2)
  const list = page.getByTestId('chat-messages')
  const bottomOf = async (element: Locator) => element.boundingBox().then((box) => box!.y + box!.height)
  // Measures from the top of the list to the top of the last question, rounded because the boxes
  // can have fractions of a pixel.
  const placeOfQuestion = async () =>
    Math.round((await page.locator('[data-role=user]').last().boundingBox())!.y - (await list.boundingBox())!.y)
  await expect.poll(placeOfQuestion).toBe(8)
  await isAnswered('In short, yes.')
  // The same 8 pixels after the answer is complete show that its growth has not pushed the
  // question away.
  expect(await placeOfQuestion()).toBe(8)

  // Opened again, it shows the end of the last answer.
  await page.reload()
  await page.getByRole('button', { name: `Open chat: ${latestChat().title}`, exact: true }).click()
  await answers().nth(1).waitFor()
  await expect.poll(async () => Math.abs((await bottomOf(answers().last())) - (await bottomOf(list)))).toBeLessThan(40)
})

it('answers quick questions from what was just said, and hands them on to a full chat', async () => {
  const meetingId = planMeeting(backend, 'Kestrel: prices')
  await openMeeting(page, meetingId)
  await button('Start recording').click()
  await eventually(() =>
    page.evaluate(async () => (await window.desktopBridge.recording.getDiagnostics()).audioCapture?.systemAudio.flowing)
  )
  await recordSoundOnly(page)
  await sound.say('We would like to see the price for twenty people.', 'speakers', 'kal16')
  // The quick answer draws on the transcript, so the question has to wait until the sentence is
  // there.
  await eventually(() => transcriptOf(backend.records, meetingId).some(({ text }) => text.includes('people')))

  await page.getByPlaceholder('Ask me about this meeting').waitFor()
  await ask('What did I miss?')
  await isAnswered('people')
  // This one goes beyond the meeting, and the quick chat has to say so. Handed on, the same
  // question is answered by the full chat.
  await ask('Which meetings do I have today?')
  await isAnswered('Here I only know this meeting')
  expect(await answers().count()).toBe(2)

  await button('Ask in Ask Kiroa').click()
  await isAnswered('Found meetings')
  // Two quick answers and the new one make three, so the earlier exchange has come along.
  expect(await answers().count()).toBe(3)

  // The click that opens the dock again changes back to the quick chat, and what is typed next goes there.
  await page.keyboard.press('Escape')
  await page.locator('[data-dock-mode=none]').waitFor()
  await ask('Who spoke?')
  await button('Ask in Ask Kiroa').waitFor()
})

it('opens by its key from a note, which stays as it is, and leaves the key to selected text', async () => {
  await openHomePage(page)
  // Home's last meeting can be reached above the open chat, too.
  await composer().click()
  await page.locator('[data-dock-mode=chat]').waitFor()
  await page.getByRole('region', { name: 'Past meetings' }).getByRole('listitem').last().getByRole('button').first().click()
  await page.getByRole('button', { name: 'Notes', exact: true }).click()
  const note = page.locator('.ProseMirror[contenteditable=true]:visible')
  await note.click()
  await page.keyboard.press('Control+End')
  // Of "x2" on a new line, Shift+ArrowLeft selects the "2". With text selected the key makes it
  // superscript, and the keyboard stays in the note.
  await page.keyboard.type('\nx2')
  await page.keyboard.press('Shift+ArrowLeft')
  await page.getByRole('button', { name: 'Bold' }).waitFor()
  await page.keyboard.press('Control+.')
  await note.locator('sup').getByText('2').waitFor()
  expect(await note.evaluate((element) => element === document.activeElement)).toBe(true)

  // Home gives up the selection, after which the same key leads to the composer.
  await page.keyboard.press('Home')
  await page.getByRole('button', { name: 'Bold' }).waitFor({ state: 'hidden' })
  await page.keyboard.press('Control+.')
  // Both conditions must hold for one element: the composer itself has the focus.
  await composer().and(page.locator(':focus')).waitFor()
})

import { setTimeout as wait } from 'node:timers/promises'
import type { Locator } from 'playwright-core'
import { expect, it, onTestFinished } from 'vitest'
import { addEvent } from '../backend/team/calendar-events.ts'
import { pressAndType, pressKeys } from './support/desktop.ts'
import { useRealFocus, xdotool } from './support/floating-windows.ts'
import { noteAtBackend } from './support/note-at-backend.ts'
import { openHomePage } from './support/open-home-page.ts'
import { addLongTalk, openMeeting, planMeeting } from './support/planned-meeting.ts'
import { eventually } from './support/running-app.ts'
import { startSignedInApp } from './support/signed-in-app.ts'

const FIRST = 'They plan the shifts on paper, and that takes a whole day every week. '
const NEXT = 'Send the contract on Monday. '

const { backend, page } = await startSignedInApp()
await useRealFocus(page)

const button = (name: string) => page.getByRole('button', { name, exact: true })
const dockButton = (name: string) => page.getByTestId('dock-shell').getByRole('button', { name, exact: true })
const picker = () => page.getByRole('dialog', { name: 'Choose what to record' })
const type = (text: string) => xdotool('type', '--delay', 40, text)
const written = () => page.locator('.ProseMirror:visible').innerText()

async function resizeTo(...size: [number, number]): Promise<void> {
  xdotool('search', '--name', '^Kiroa Desktop$', 'windowsize', ...size)
  await page.waitForFunction((wanted) => innerWidth === wanted, size[0])
}

async function press(target: Locator, text = '', clicks = 1): Promise<void> {
  await target.click({ trial: true })
  // What the backend confirms is drawn anew, and for that moment has no place.
  const { x, y, width, height } = await eventually(() => target.boundingBox())
  pressAndType('Kiroa Desktop', { x: x + width / 2, y: y + height / 2 }, text, clicks)
}

it('loses no letter from the press that starts a recording, whatever opens meanwhile', async () => {
  // The calendar always has a meeting that is on.
  for (const start of [button('New note'), button('Start now').first()]) {
    await openHomePage(page)
    // Many double-click whatever starts something.
    await press(start, FIRST, 2)
    await picker().waitFor()
    type(NEXT)
    await expect.poll(written).toBe(FIRST + NEXT)
  }
  // Both keys are for the text, however long the typing has rested.
  type(':')
  await expect.poll(written).toBe(`${FIRST}${NEXT}:`)
  await page.getByRole('listbox').waitFor()
  pressKeys('Escape')
  await page.getByRole('listbox').waitFor({ state: 'detached' })
  pressKeys('BackSpace')
  type('\n- Prices\n')
  await wait(1500)
  pressKeys('Tab')
  type('Per seat')
  await page.locator('.ProseMirror li li').getByText('Per seat').waitFor()

  await press(picker().getByRole('button', { name: 'Cancel' }), ', monthly')
  await page.getByText('Per seat, monthly', { exact: true }).waitFor()
  type('\n\n\nBye.')
  await expect.poll(written).toMatch(/\nBye\.\s*$/)

  await press(dockButton('Stop'), ' They pay.')
  await press(dockButton('Resume'), ' Hello again.')
  await expect.poll(written).toMatch(/\nBye\. They pay\. Hello again\.\s*$/)
  await press(dockButton('Stop'))
  await dockButton('Resume').waitFor()
})

it('loses no letter from the click that opens a note in a list, and begins a line for them where there are words', async () => {
  const [empty, prepared] = ['Empty', 'Prepared', 'Found'].map((title) => {
    const id = planMeeting(backend, title, -60)
    backend.records.of('meeting').change(id, { is_recorded: true, meeting_status: 'ended', ended_at: new Date().toISOString() })
    return id
  })
  await openHomePage(page)
  await press(page.getByTestId(`meeting-row-${empty}`), FIRST)
  await expect.poll(written).toBe(FIRST)
  await openHomePage(page)
  await press(page.getByTestId(`meeting-row-${prepared}`), NEXT)
  await expect.poll(written).toBe(NEXT)

  await openHomePage(page)
  pressKeys('ctrl+k')
  type('Found')
  await page.getByRole('option', { name: 'Found' }).waitFor()
  xdotool('key', 'Return', 'type', '--delay', 40, FIRST)
  await expect.poll(written).toBe(FIRST)

  // Its meeting is made only now.
  const start = new Date(Date.now() + 3_600_000)
  const { title } = addEvent(backend.records, start, { title: 'A word about prices', time: start.toTimeString(), people: ['mara'] }, start)
  await openHomePage(page)
  await button('Refresh meetings').click()
  await wait(1000)
  await press(page.getByText(title, { exact: true }), 'Prices')
  await expect.poll(written).toBe('Prices')

  await openHomePage(page)
  await press(page.getByTestId(`meeting-row-${prepared}`), FIRST)
  await expect.poll(written).toMatch(new RegExp(`^${NEXT}\\n+${FIRST}$`))
})

it('keeps the first letters for a meeting that was opened and can’t load, though its page is left at once', async () => {
  const id = planMeeting(backend, 'Northmoor: prices', -60)
  backend.records.of('meeting').change(id, { is_recorded: true, meeting_status: 'ended', ended_at: new Date().toISOString() })
  await openHomePage(page)
  const row = page.getByTestId(`meeting-row-${id}`)
  await row.waitFor()
  backend.requestTrouble.misbehave({ 'meetings/_list': 'silence' })
  onTestFinished(() => backend.requestTrouble.misbehave())
  await press(row, 'Prices')
  await page.evaluate(() => history.back())
  await page.getByText('Past meetings').waitFor()
  backend.requestTrouble.misbehave()
  await expect.poll(() => noteAtBackend(backend, id)).toBe('Prices')
})

it('replaces the words that are selected when the meeting of a new note is made', async () => {
  await openHomePage(page)
  backend.requestTrouble.misbehave({ _create_adhoc: 'silence' })
  onTestFinished(() => backend.requestTrouble.misbehave())
  await press(button('New note'), 'Hello world')
  await expect.poll(written).toBe('Hello world')
  const draftAddress = page.url()
  pressKeys('ctrl+shift+Left')
  backend.requestTrouble.misbehave()
  await page.waitForURL(({ href }) => href !== draftAddress)
  await wait(200)
  type('Dana')
  await expect.poll(written).toBe('Hello Dana')
  await press(picker().getByRole('button', { name: 'Cancel' }))
  await press(dockButton('Stop'))
  await dockButton('Resume').waitFor()
})

it('keeps a question that is half typed when the meeting of a new note is made', async () => {
  await openHomePage(page)
  backend.requestTrouble.misbehave({ _create_adhoc: 'silence' })
  onTestFinished(() => backend.requestTrouble.misbehave())
  await press(button('New note'))
  await page.waitForURL(/new-note-/)
  const draftAddress = page.url()
  const composer = page.getByRole('textbox', { name: 'Ask Kiroa' })
  await press(composer, 'What did')
  await expect.poll(() => composer.inputValue()).toBe('What did')
  backend.requestTrouble.misbehave()
  await page.waitForURL(({ href }) => href !== draftAddress)
  await picker().waitFor()
  type(' they ask?')
  await expect.poll(() => composer.inputValue()).toBe('What did they ask?')
  expect(await page.getByTestId('dock-shell').getAttribute('data-dock-mode')).toBe('chat')
  await press(picker().getByRole('button', { name: 'Cancel' }))
  pressKeys('Escape')
  await press(dockButton('Stop'))
  await dockButton('Resume').waitFor()
})

it('loses no letter to a press on nothing, or to one that leaves the title or the chat', async () => {
  await openHomePage(page)
  await press(button('New note'), 'a')
  await press(picker().getByRole('button', { name: 'Cancel' }), 'b')
  const { width, height } = await page.evaluate(() => ({ width: innerWidth, height: innerHeight }))
  const [margin, beside, topBar] = [
    { x: 40, y: height / 2 },
    { x: width - 40, y: height - 40 },
    { x: width / 2, y: 20 }
  ]
  for (const at of [margin, beside, topBar]) pressAndType('Kiroa Desktop', at, 'c')

  const title = page.getByRole('textbox', { name: 'Meeting title' })
  await press(title, '1')
  pressAndType('Kiroa Desktop', margin, 'd')
  await press(title, '2\ne')

  const composer = page.getByRole('textbox', { name: 'Ask Kiroa' })
  await press(composer, 'Hello\n')
  const answer = page.getByTestId('dock-shell').getByText('Hello', { exact: true })
  await press(answer, 'Hi')
  await expect.poll(() => composer.inputValue()).toBe('Hi')
  await press(answer, '', 2)
  await expect.poll(() => page.evaluate(() => String(getSelection()).trim())).toBe('Hello')
  await composer.focus()
  pressAndType('Kiroa Desktop', margin, 'f')
  await expect.poll(written).toBe('abcccdef')
  expect(await title.inputValue()).toBe('12')
  await press(dockButton('Stop'))
  await dockButton('Resume').waitFor()
})

it('goes on with the note after a menu that was opened by the pointer', async () => {
  await openHomePage(page)
  await press(button('New note'), 'a')
  await press(picker().getByRole('button', { name: 'Cancel' }), 'b')
  const margin = await page.evaluate(() => ({ x: 40, y: innerHeight / 2 }))
  for (const name of ['Open meeting details', 'More meeting actions']) {
    await press(button(name))
    await page.locator('[data-radix-popper-content-wrapper] :focus').waitFor()
    pressKeys('Escape')
    type('c')
    await press(button(name))
    await page.locator('[data-radix-popper-content-wrapper] :focus').waitFor()
    pressAndType('Kiroa Desktop', margin, 'd')
  }
  await press(button('Show sidebar'))
  await page.getByRole('dialog').locator(':focus').waitFor()
  pressKeys('Escape')
  type('c')
  await press(button('Show sidebar'))
  await page.getByRole('dialog').locator(':focus').waitFor()
  pressAndType('Kiroa Desktop', await page.evaluate(() => ({ x: innerWidth - 40, y: innerHeight / 2 })), 'd')
  await press(button('More meeting actions'))
  await press(page.getByRole('menuitem', { name: 'Delete meeting' }))
  await page.getByRole('alertdialog').locator(':focus').waitFor()
  pressKeys('Escape')
  type('e')
  await expect.poll(written).toBe('abcdcdcde')
  await press(dockButton('Stop'))
  await dockButton('Resume').waitFor()
})

it('writes on in another meeting while the recording is stopped there, and in the note of the recording after the way back', async () => {
  await openHomePage(page)
  await press(button('New note'), 'a')
  await press(picker().getByRole('button', { name: 'Cancel' }), 'b')
  const other = planMeeting(backend, 'Tidewell: next month', 90)
  const writeElsewhere = async (text: string) => {
    await openMeeting(page, other)
    await page.getByRole('heading', { name: 'Tidewell: next month' }).waitFor()
    await press(page.locator('.ProseMirror:visible'), text)
  }
  await writeElsewhere('1')
  await press(page.getByRole('button', { name: /^Return to recording/ }), 'c')
  await expect.poll(written).toBe('abc')
  await writeElsewhere('2')
  const stop = page.getByRole('button', { name: /^Stop recording/ })
  await press(stop, '3')
  await stop.waitFor({ state: 'detached' })
  type('4')
  await expect.poll(written).toBe('1234')
})

it('goes on with the note after a look at the transcript, the live insights and the chat', async () => {
  for (const start of [button('New note'), button('Start now').first()]) {
    await openHomePage(page)
    await press(start, 'a')
    await press(picker().getByRole('button', { name: 'Cancel' }), 'b')
    await press(dockButton('Expand recording widget'), ' c ')
    await press(button('Live insights'))
    await page.locator('.ProseMirror:visible').waitFor({ state: 'detached' })
    await press(button('Notes'), 'd')
    await press(dockButton('Minimize recording widget').first(), 'e')
    await press(page.getByRole('textbox', { name: 'Ask Kiroa' }), 'Who decides?')
    pressKeys('Escape')
    type('f')
    await expect.poll(written).toMatch(/ab c def\s*$/)
    await press(dockButton('Stop'))
    await dockButton('Resume').waitFor()
  }
})

it('goes on with the note after “Generate notes”, and shows the summary to whoever types no more', async () => {
  for (const [text, shown] of [
    ['They pay.', /^They pay\.$/],
    ['', /This is point/]
  ] as const) {
    const id = planMeeting(backend, 'Tidewell: last week', -60)
    addLongTalk(backend, id, 20)
    backend.records.of('meeting').change(id, { is_recorded: true, meeting_status: 'ended', ended_at: new Date().toISOString() })
    await openMeeting(page, id)
    await page.getByRole('textbox', { name: 'Note', exact: true }).waitFor()
    await press(button('Generate notes'), text)
    await expect.poll(written).toMatch(shown)
  }
})

it('leaves the text to whoever only reads on, after a look at the assistant and at a source', async () => {
  const id = planMeeting(backend, 'Tidewell: a long talk', -60)
  addLongTalk(backend, id, 60)
  backend.records.of('meeting').change(id, { is_recorded: true, meeting_status: 'ended', ended_at: new Date().toISOString() })
  await openMeeting(page, id)
  await press(button('Generate notes'))
  const source = page.locator('.citation-ref-node').first()
  await source.waitFor()
  const { width, height } = await page.evaluate(() => ({ width: innerWidth, height: innerHeight }))
  onTestFinished(() => resizeTo(width, height))
  await resizeTo(820, 520)
  const summary = await written()
  const scrollTo = (top: number) => page.locator('main .overflow-y-auto').evaluate((element, top) => element.scrollTo(0, top), top)
  const scrollTop = () => page.locator('main .overflow-y-auto').evaluate((element) => element.scrollTop)
  const lookAtAssistant = async () => {
    await press(page.getByRole('textbox', { name: 'Ask Kiroa' }))
    await page.locator('[data-dock-mode=chat]').waitFor()
    pressKeys('Escape')
    await page.locator('[data-dock-mode=none]').waitFor()
  }
  for (const look of [lookAtAssistant, () => press(source)]) {
    await look()
    await scrollTo(0)
    pressKeys('space')
    await expect.poll(scrollTop).toBeGreaterThan(100)
    pressKeys('BackSpace', 'Return', 'Delete')
    await wait(200)
    expect(await written()).toBe(summary)
  }
  await lookAtAssistant()
  await page.keyboard.insertText('What was dictated')
  expect(await page.getByRole('textbox', { name: 'Ask Kiroa' }).inputValue()).toBe('')
  pressKeys('Escape')
  await page.getByText('Past meetings').waitFor()
})

it('asks what to film beside the notes and the insights, and in a small window in one line above them', async () => {
  const { width, height } = await page.evaluate(() => ({ width: innerWidth, height: innerHeight }))
  onTestFinished(() => resizeTo(width, height))
  await openHomePage(page)
  // Where the text's room and the dock's end, in each picture of the note. The sidebar slides away at the other side.
  const places = await page.evaluateHandle(() => {
    const seen = new Set<string>()
    const look = () => {
      const dock = document.querySelector('[data-testid=dock-shell]')?.parentElement
      const ends = [document.querySelector('main'), dock].map((part) => part?.getBoundingClientRect().right)
      if (document.querySelector('.ProseMirror')) seen.add(ends.join())
      requestAnimationFrame(look)
    }
    look()
    return seen
  })
  await press(button('New note'), 'a')
  await picker().waitFor()
  expect(await places.evaluate((seen) => [...seen])).toHaveLength(1)
  const room = page.getByRole('main')
  const isBeside = async () => (await picker().boundingBox())!.x >= (await room.boundingBox().then((box) => box!.x + box!.width))
  await expect.poll(isBeside).toBe(true)
  // The windows keep their names beside the open transcript.
  await press(dockButton('Expand recording widget'))
  await dockButton('Minimize recording widget').first().waitFor()
  const parts = [
    page.getByTestId('dock-shell'),
    picker(),
    picker().getByText('Kiroa Desktop'),
    picker().getByRole('button', { name: 'Cancel' })
  ]
  const [dock, dialog, name, cancel] = (await Promise.all(parts.map((part) => part.boundingBox()))).map((box) => box!)
  expect(dock!.x + dock!.width).toBeLessThan(dialog!.x)
  expect(name!.y + name!.height).toBeLessThan(cancel!.y)
  await press(dockButton('Minimize recording widget').first())
  await resizeTo(820, 520)
  const line = button('Choose what to record')
  await line.waitFor()
  expect(await picker().isVisible()).toBe(false)
  const [above, below] = [(await line.boundingBox())!, (await room.boundingBox())!]
  expect(above.y + above.height).toBeLessThanOrEqual(below.y)
  type('b')
  await press(line)
  await picker().locator(':focus').waitFor()
  await press(page.locator('.ProseMirror'))
  await picker().waitFor({ state: 'detached' })
  await press(line)
  await press(picker().getByRole('button', { name: 'Cancel' }), 'c')
  await expect.poll(written).toBe('abc')
  expect(await line.isVisible()).toBe(false)
  await press(dockButton('Stop'))
  await dockButton('Resume').waitFor()
})

it('shows the line that is being written, also under the open transcript', async () => {
  await openHomePage(page)
  await press(button('New note'))
  await press(picker().getByRole('button', { name: 'Cancel' }))
  await press(dockButton('Expand recording widget'), 'a\n'.repeat(15))
  await page.locator('[data-dock-mode=recording]').waitFor()
  // The page gets its room for the transcript a moment after that.
  await page.waitForFunction(() => !document.getAnimations().some((animation) => animation instanceof CSSTransition))
  type('Last line')
  const line = page.getByText('Last line', { exact: true })
  const dock = page.getByTestId('dock-shell')
  const roomBelow = async () => {
    const [{ y, height }, { y: top }] = [(await line.boundingBox())!, (await dock.boundingBox())!]
    return top - y - height
  }
  await expect.poll(roomBelow).toBeGreaterThan(0)
  const place = await line.boundingBox()
  await press(dockButton('Ask Kiroa'))
  await page.locator('[data-dock-mode=chat]').getByText('Untitled meeting').waitFor()
  await wait(500)
  expect(await line.boundingBox()).toEqual(place)
  expect(await roomBelow()).toBeGreaterThan(0)
  // The press closes the chat, and the page has that room again.
  await press(line, '!')
  await expect.poll(written).toMatch(/Last line!$/)
  await press(dockButton('Stop'))
  await dockButton('Resume').waitFor()
})

it('keeps what is typed after the question what to film is answered until the note has come', async () => {
  await openHomePage(page)
  backend.requestTrouble.misbehave({ 'realtime-session': 'silence' })
  onTestFinished(() => backend.requestTrouble.misbehave())
  await page.reload()
  await press(page.getByRole('button', { name: 'Start now' }).first(), FIRST)
  await press(picker().getByRole('button', { name: 'Cancel' }), NEXT)
  await picker().waitFor({ state: 'detached' })
  expect(await page.locator('.ProseMirror:visible').count()).toBe(0)
  backend.requestTrouble.misbehave()
  await expect.poll(written).toMatch(new RegExp(`${FIRST}${NEXT}$`))
  await press(dockButton('Stop'))
  await dockButton('Resume').waitFor()
})

it('puts what is typed after a change to another meeting into its note, though neither note has come', async () => {
  const found = planMeeting(backend, 'Tidewell: renewal', -60)
  backend.records.of('meeting').change(found, { is_recorded: true, meeting_status: 'ended', ended_at: new Date().toISOString() })
  await openHomePage(page)
  backend.requestTrouble.misbehave({ 'realtime-session': 'silence' })
  onTestFinished(() => backend.requestTrouble.misbehave())
  await page.reload()
  await press(button('Start now').first(), 'Prices')
  await press(picker().getByRole('button', { name: 'Cancel' }), ' per seat')
  const words = page.getByRole('main').getByRole('textbox', { name: 'Note', exact: true })
  await expect.poll(() => words.inputValue()).toBe('Prices per seat')
  pressKeys('ctrl+k')
  type('Tidewell: renewal')
  await page.getByRole('option', { name: 'Tidewell: renewal' }).waitFor()
  xdotool('key', 'Return', 'type', '--delay', 40, 'They want a discount')
  await expect.poll(() => page.url()).toContain(found)
  await expect.poll(() => words.inputValue()).toBe('They want a discount')
  await press(page.getByRole('button', { name: /^Return to recording/ }), ' a year')
  await expect.poll(() => words.inputValue()).toBe('Prices per seat a year')
  backend.requestTrouble.misbehave()
  await expect.poll(written).toMatch(/Prices per seat a year\s*$/)
  await press(dockButton('Stop'))
  await dockButton('Resume').waitFor()
  await openMeeting(page, found)
  await expect.poll(written).toBe('They want a discount')
})

it('leaves the keyboard in the chat when the question what to film is answered', async () => {
  const composer = page.getByRole('textbox', { name: 'Ask Kiroa' })
  await openHomePage(page)
  await press(button('Start now').first())
  await picker().waitFor()
  // What was written about this meeting before is still there.
  await composer.fill('')
  await press(composer, 'What did ')
  await expect.poll(() => composer.inputValue()).toBe('What did ')
  await press(picker().getByRole('button', { name: 'Cancel' }), 'Dana say?')
  await picker().waitFor({ state: 'detached' })
  expect(await composer.inputValue()).toBe('What did Dana say?')
  pressKeys('Escape')
  await press(dockButton('Stop'))
  await dockButton('Resume').waitFor()
})

it('opens the chat for who presses or types there, and does what was pressed', async () => {
  const dock = page.getByTestId('dock-shell')
  const composer = page.getByRole('textbox', { name: 'Ask Kiroa' })
  await openMeeting(page, planMeeting(backend, 'Tidewell: next week', 60))
  await button('Help prepare for this meeting').waitFor()
  // The note takes the keyboard when it comes, if nothing else has it.
  await page.getByRole('textbox', { name: 'Note', exact: true }).waitFor()
  await composer.focus()
  pressKeys('Tab', 'ctrl+k')
  await page.getByRole('dialog').waitFor()
  type('Tidewell')
  pressKeys('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  expect([await dock.getAttribute('data-dock-mode'), await composer.inputValue()]).toEqual(['none', ''])

  await press(button('Help prepare for this meeting'))
  await page.getByText('Help me prepare for this meeting.', { exact: true }).waitFor()
  expect(await dock.getAttribute('data-dock-mode')).toBe('chat')
  await press(button('Remove Tidewell: next week from context'), 'Who comes? ')
  await press(button('Expand'), 'And when?')
  await expect.poll(() => composer.inputValue()).toBe('Who comes? And when?')

  await openHomePage(page)
  if (await button('Show sidebar').isVisible()) await press(button('Show sidebar'))
  // The chat's script is still loading.
  await page.reload({ waitUntil: 'commit' })
  await press(button('Open Chat'), 'What did Dana say?')
  await expect.poll(() => composer.inputValue()).toBe('What did Dana say?')
  await composer.fill('')
})

it('keeps room for a question in the smallest window, however large the letters', async () => {
  const composer = page.getByRole('textbox', { name: 'Ask Kiroa' })
  const { width, height } = await page.evaluate(() => ({ width: innerWidth, height: innerHeight }))
  onTestFinished(async () => {
    pressKeys('ctrl+0')
    await resizeTo(width, height)
  })
  await resizeTo(820, 520)
  await openMeeting(page, planMeeting(backend, 'Tidewell: in an hour', 60))
  await button('Help prepare for this meeting').waitFor()
  // To 175 %.
  for (const wide of [745, 656, 547, 469]) {
    pressKeys('ctrl+equal')
    await page.waitForFunction((wanted) => Math.abs(innerWidth - wanted) < 3, wide)
    const room = await composer.evaluate(({ clientWidth }) => clientWidth)
    expect(room).toBeGreaterThan(100)
  }
})

it('has the composer at its place from the first picture of the home page on', async () => {
  await openHomePage(page)
  await page.reload({ waitUntil: 'commit' })
  await page.waitForFunction(() => document.querySelector('main h2'))
  const composer = page.getByRole('textbox', { name: 'Ask Kiroa' })
  expect(await composer.isVisible()).toBe(true)
  await press(composer, 'Who decides?')
  await expect.poll(() => composer.inputValue()).toBe('Who decides?')
  expect(new URL(page.url()).hash).toBe('#/events')
})

/*
 * Checks where words land that somebody types into a meeting's note after doing something else.
 * The keys and most presses go through the desktop to the window, so focus and selection change as
 * they would under a hand, while the page is used to find places and to wait. A test usually puts
 * a text into the backend, opens it, acts, types a few words and then polls the backend until the
 * saved text is right. All tests share one app, so what one leaves open or switched on meets the
 * next.
 */
import { execFileSync } from 'node:child_process'
import { setTimeout as wait } from 'node:timers/promises'
import type { Locator } from 'playwright-core'
import { expect, it } from 'vitest'
import { noteOfMeeting } from '../backend/meetings/new-meeting.ts'
import { pressAndType, pressKeys, windowId } from './support/desktop.ts'
import { openOtherProgram, useRealFocus, xdotool } from './support/floating-windows.ts'
import { noteAtBackend } from './support/note-at-backend.ts'
import { openHomePage } from './support/open-home-page.ts'
import { openMeeting, planMeeting } from './support/planned-meeting.ts'
import { eventually } from './support/running-app.ts'
import { startSignedInApp } from './support/signed-in-app.ts'

const { backend, page } = await startSignedInApp()
await useRealFocus(page)

const WINDOW = 'Kiroa Desktop'
/**
 * A picture of 200 by 100 that lies within the address itself, so showing it needs no server, and
 * it is large enough to be pressed.
 */
const PIXEL = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="200" height="100"/>')}`

const note = () => page.locator('.ProseMirror:visible')
const button = (name: string) => page.getByRole('button', { name, exact: true })
const dockButton = (name: string) => page.getByTestId('dock-shell').getByRole('button', { name, exact: true })
const title = () => page.getByRole('textbox', { name: 'Meeting title' })
/**
 * The `--` ends the options; without it a text such as "- own" would be read as one.
 */
const type = (text: string) => xdotool('type', '--delay', 40, '--', text)

/** Opens the notes that somebody has written for a meeting. */
async function openNote(content: string, startsInMinutes = -60): Promise<string> {
  const id = planMeeting(backend, 'Tidewell: prices', startsInMinutes)
  // A meeting in the past is made one that was recorded and has ended. With 60 minutes it lies
  // ahead and stays as it was planned, which is the state that the preparation needs.
  if (startsInMinutes < 0)
    backend.records
      .of('meeting')
      .change(id, { is_recorded: true, meeting_status: 'ended', ended_at: new Date().toISOString(), origin_platform: 'desktop' })
  const noteId = noteOfMeeting(backend.records, id)!.id
  const views = backend.records.of('note_view')
  // The text goes into the default view of the note, which must exist already.
  views.change(views.find(({ note_id, is_default }) => note_id === noteId && is_default === true)!.id, { content })
  await openMeeting(page, id)
  // Waits until the text is drawn, so any content given to this function has to contain "Plan".
  await note().getByText('Plan').waitFor()
  return id
}

async function press(target: Locator, text = ''): Promise<void> {
  // The trial clicks nothing: it waits until the target is visible, still and not covered. The
  // press itself then goes through the desktop, which knows nothing of elements and needs a place
  // in the window.
  await target.click({ trial: true })
  const { x, y, width, height } = await eventually(() => target.boundingBox())
  pressAndType(WINDOW, { x: x + Math.min(width / 2, 40), y: y + height / 2 }, text)
}

async function pressBelow(): Promise<void> {
  // Measures the last block of the text, so that the press lands 60 pixels under it, on no block
  // at all.
  const { x, y, height } = (await note().locator('> *').last().boundingBox())!
  pressAndType(WINDOW, { x: x + 80, y: y + height + 60 }, '')
}

async function pressMargin(): Promise<void> {
  pressAndType(WINDOW, { x: 40, y: 400 }, '')
}

async function nameMeeting(): Promise<void> {
  await press(title())
  pressKeys('Return')
}

it.each([
  ['a list', '- one\n- two'],
  ['a heading', '## two'],
  ['a quote', '> two'],
  ['code', '```\ntwo\n```'],
  ['a table', '| one | two |\n| --- | --- |\n| one | two |'],
  ['a picture', `two\n\n![a](${PIXEL})`],
  ['a rule', 'two\n\n---']
])('begins a line below a text that ends with %s', async (_, end) => {
  // Every ending is tried with each way of getting below it, on a fresh note each time, since the
  // words typed before would otherwise be the new end.
  for (const goBelow of [
    pressBelow,
    async () => {
      await press(note().getByText('Plan'))
      await pressBelow()
    },
    async () => {
      await press(note().getByText('Plan'))
      // The line is no step that could be taken back.
      pressKeys('ctrl+z', 'ctrl+End')
    },
    async () => {
      await press(note().getByText('two').last())
      pressKeys('Down', 'Down')
    }
  ]) {
    const id = await openNote(`Plan\n\n${end}`)
    await goBelow()
    type('own')
    // Runs of line breaks count as one, so how many blank lines are saved doesn't matter:
    // "Plan\n\n## two\n\nown" is compared as "Plan\n## two\nown".
    await expect.poll(() => noteAtBackend(backend, id).replace(/\n+/g, '\n')).toBe(`Plan\n${end}\nown`.replace(/\n+/g, '\n'))
  }
})

/** Draws the pointer from one place to another, as to select what lies between. */
async function drag(from: Locator, to: Locator): Promise<void> {
  // Both places are read before the button goes down, as the page may change while something is
  // being selected.
  const ends = [(await from.boundingBox())!, (await to.boundingBox())!]
  const [start, end] = ends.map(({ x, y, height }) => [Math.round(x + 5), Math.round(y + height / 2)]) as [number[], number[]]
  const id = windowId(WINDOW)
  xdotool('mousemove', '--window', id, ...start, 'mousedown', 1)
  // The button is held while the pointer first goes 8 pixels sideways and then to the end, with a
  // pause after each step, so that the page sees a movement and not one leap.
  for (const [x, y] of [[start[0]! + 8, start[1]!], end]) xdotool('mousemove', '--window', id, x!, y!, 'sleep', 0.1)
  xdotool('mouseup', 1)
}

it('has own words stand below what is left when the end of a text is deleted, and gives back all that was cut', async () => {
  const selectList = async () => {
    await press(note().getByText('one'))
    // From before "one" to the end of the text, which leaves "Plan" out of the selection.
    pressKeys('Home', 'ctrl+shift+End')
  }
  const selectTable = () => drag(note().getByText('one').first(), note().getByText('two').last())
  // The last entry of a case is what must stand between "Plan" and the typed word. Cut and pasted
  // again, the list is back and the word follows below it: "Plan\n\n- one\n- two\n\nown".
  for (const [end, select, keys, left] of [
    ['- one\n- two', selectList, ['BackSpace'], ''],
    ['- one\n- two', selectList, ['ctrl+x', 'ctrl+v'], '- one\n- two\n\n'],
    ['| one | two |\n| --- | --- |\n| one | two |', selectTable, ['BackSpace'], ''],
    [`![a](${PIXEL})`, () => press(note().locator('.editor-image-content')), ['BackSpace'], '']
  ] as const) {
    const id = await openNote(`Plan\n\n${end}`)
    await select()
    pressKeys(...keys)
    type('own')
    await expect.poll(() => noteAtBackend(backend, id)).toBe(`Plan\n\n${left}own`)
  }
})

it.each([
  ['a click below it', 60, pressBelow],
  ['Enter in the title', -60, nameMeeting],
  [
    'a look at the preparation',
    60,
    async () => {
      await press(button('Meeting prep'))
      // The note has to be gone before the way back, or the wait would prove nothing about having
      // left it.
      await note().waitFor({ state: 'detached' })
      await press(button('Notes'))
    }
  ]
])('gives a text every key after %s', async (_, startsInMinutes, enter) => {
  const id = await openNote('Plan\n\n- one\n- two', startsInMinutes)
  await enter()
  pressKeys('Escape')
  pressKeys('Return', 'space', 'BackSpace')
  type('- own')
  pressKeys('Return', 'Return')
  type('next')
  // What lies between the old list and the new one may be any number of blank lines, as Return,
  // space and BackSpace leave some behind. What counts is that "- own" became a list of its own,
  // and that the second Return ended it, so "next" stands outside.
  await expect.poll(() => noteAtBackend(backend, id)).toMatch(/^Plan\n\n- one\n- two\n[^]*\n- own\n\nnext$/)
})

it.each([
  ['pressed the margin', pressMargin],
  [
    'opened the transcript and closed it',
    async () => {
      await press(dockButton('Expand recording widget'))
      await press(dockButton('Minimize recording widget').first())
    }
  ],
  [
    'looked into a menu and the search',
    async () => {
      await press(button('More meeting actions'))
      await page.getByRole('menu').waitFor()
      pressKeys('Escape', 'ctrl+k')
      await page.getByRole('dialog').waitFor()
      pressKeys('Escape')
      await page.getByRole('dialog').waitFor({ state: 'detached' })
    }
  ]
])('begins a line for whoever has asked the assistant and then %s', async (_, pass) => {
  const id = await openNote('Plan')
  // Whoever types sooner has opened the note to write.
  await wait(2100)
  // The press puts the focus into another field, so the words typed at the end must find their own
  // way back to the note.
  await press(page.getByRole('textbox', { name: 'Ask Kiroa' }))
  pressKeys('Escape')
  await pass()
  type('own')
  await expect.poll(() => noteAtBackend(backend, id)).toBe('Plan\n\nown')
})

it('gives a new note every key after text that came without one, as from dictation', async () => {
  await openHomePage(page)
  await press(button('New note'))
  await page.getByRole('dialog', { name: 'Choose what to record' }).getByRole('button', { name: 'Cancel' }).click()
  await note().and(page.locator(':focus')).waitFor()
  // Puts the text in without any key being pressed. The BackSpace that follows has to take the
  // last letter, which makes "Prices" of it, and the space has to survive at the start of the next
  // line.
  await page.keyboard.insertText('Pricess')
  pressKeys('BackSpace', 'Return', 'space')
  type('own')
  await expect.poll(() => note().innerText()).toMatch(/^Prices\n+ own$/)
  // The app is shared, so what the new note has set running is stopped before the next test.
  await press(dockButton('Stop'))
  await dockButton('Resume').waitFor()
})

async function lookAtOtherProgram(): Promise<void> {
  const program = await openOtherProgram()
  program.close()
  execFileSync('wmctrl', ['-a', WINDOW])
  // Keys go to whatever window has the focus, so typing waits until the page has it again.
  await page.waitForFunction(() => document.hasFocus())
}

// The two pieces must join as if nothing had come between: "KX4" and "TB9" give "KX4TB9", with no
// space or line added. In the list the second piece begins with a line break, which is typed as
// Return and so makes the next item.
it.each([
  ['an address', 'another window', 'anna.', lookAtOtherProgram, 'smith@example.com', 'anna.smith@example.com'],
  ['a number', 'another window', 'KX4', lookAtOtherProgram, 'TB9', 'KX4TB9'],
  ['a word', 'a press on the margin', 'pri', pressMargin, 'ces', 'prices'],
  ['a sentence', 'a new title', 'We agreed to ', nameMeeting, 'raise prices', 'We agreed to raise prices'],
  ['a list', 'a new title', '- prices', nameMeeting, '\ncontracts', '- prices\n- contracts']
])('goes on with %s after %s', async (_, __, before, turnAway, after, whole) => {
  const id = await openNote('Plan')
  await pressBelow()
  type(before)
  await turnAway()
  type(after)
  await expect.poll(() => noteAtBackend(backend, id)).toBe(`Plan\n\n${whole}`)
})

// What follows the name is a whole xdotool command. Caps Lock is pressed a second time to switch
// it off for later tests. The window's id is read while this table is built, which works because
// the app has been started further up.
it.each([
  ['Ctrl+V', 'key', 'ctrl+v'],
  ['Ctrl+Shift+V', 'key', 'ctrl+shift+v'],
  ['Shift+Insert', 'key', 'shift+Insert'],
  ['Ctrl+V with Caps Lock', 'key', 'Caps_Lock', 'ctrl+v', 'Caps_Lock'],
  ['Ctrl+V and two presses on the margin', 'mousemove', '--window', windowId(WINDOW), 40, 400, 'click', '--repeat', 2, 1, 'key', 'ctrl+v']
])('has what is pasted by %s after a look at the assistant begin a line', async (_, ...hand) => {
  const id = await openNote('Plan')
  await press(page.getByRole('textbox', { name: 'Ask Kiroa' }), 'own')
  // Cutting the word puts it on the clipboard and leaves the assistant's field empty, so the note
  // can only get it by the paste.
  pressKeys('ctrl+a', 'ctrl+x', 'Escape')
  xdotool(...hand)
  await expect.poll(() => noteAtBackend(backend, id)).toBe('Plan\n\nown')
})

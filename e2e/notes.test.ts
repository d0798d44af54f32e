/*
 * Types into notes of the running app through its pages and checks, after each disturbance, that
 * the same words stand on the screen and at a backend started in this process. One backend and one
 * virtual sound serve all the tests, while each test starts the app on homes of its own. Starting
 * the app again on the same home shows what it had kept on this computer. The faults of the
 * backend's note rooms are shared as well, so a test sets them and they are lifted afterwards.
 * Texts are compared as lists of words, which leaves line breaks and spacing out of account.
 */
import type { Locator, Page } from 'playwright-core'
import { afterAll, afterEach, expect, it, onTestFinished } from 'vitest'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { startBackend } from '../backend/start-backend.ts'
import { crashOnceWritten } from './support/crash-once-written.ts'
import { DefaultBrowser } from './support/default-browser.ts'
import { addressesOf } from './support/environment-of.ts'
import { noteAtBackend } from './support/note-at-backend.ts'
import { openHomePage, passVideoQuestion } from './support/open-home-page.ts'
import { openMeeting } from './support/planned-meeting.ts'
import { eventually, RunningApp } from './support/running-app.ts'
import { signedInHome } from './support/signed-in-home.ts'

const backend = await startBackend()
// A new note starts a recording.
const sound = await VirtualSound.start()
afterAll(() => Promise.all([backend.close(), sound.stop()]))
// Without arguments this lifts the faults, also after a test that failed halfway, which would
// otherwise pass them on to the next one.
afterEach(() => backend.noteRooms.misbehave())

/**
 * Quitting is registered before the page is awaited, so an app that never shows one is ended too.
 * Tests that crash the app call this again with the same home, and then both apps get their quit.
 */
async function start(home: string): Promise<{ app: RunningApp; page: Page }> {
  const environment = { ...addressesOf(backend), ...sound.environment }
  const app = new RunningApp({ home, environment })
  onTestFinished(async () => {
    await app.quit()
  })
  const page = await app.mainPage()
  await openHomePage(page)
  return { app, page }
}

/**
 * Playwright refuses to evaluate or focus when a locator matches several elements, so an editor
 * that is hidden must not count.
 */
const editorOn = (page: Page) => page.locator('.ProseMirror:visible')
/**
 * Splitting an empty text yields one empty string. The filter drops it, so that an empty note has
 * no words.
 */
const wordsOf = (text: string) => text.split(/\s+/).filter(Boolean)
const wordsAtBackend = (meetingId: string) => wordsOf(noteAtBackend(backend, meetingId))

/** Without the names on other people's carets. */
async function wordsOn(page: Page): Promise<string[]> {
  const text = await editorOn(page).evaluate((editor) => {
    // The carets are removed from a copy, because the editor itself must stay as it is while
    // people type in it.
    const copy = editor.cloneNode(true) as Element
    for (const caret of copy.querySelectorAll('.ProseMirror-widget')) caret.remove()
    // The space keeps the last word of one block apart from the first of the next: "Mara:" above
    // "Tomas:" would otherwise read as the one word "Mara:Tomas:".
    return [...copy.children].map(({ textContent }) => textContent).join(' ')
  })
  return wordsOf(text)
}

/**
 * Typing starts as soon as the editor has the focus, without waiting for the meeting. Its id is
 * read from the address afterwards; until one of 36 characters is there, the match yields
 * undefined and is tried again.
 */
async function beginNote(page: Page, firstWords: string): Promise<string> {
  await page.getByRole('button', { name: 'New note' }).click()
  await page.locator('.ProseMirror:focus').waitFor()
  await page.keyboard.type(firstWords)
  return await eventually(() => /\/meetings\/([\da-f-]{36})/.exec(page.url())?.[1])
}

/** As from a list: the address names no draft. */
async function openNotes(page: Page, meetingId: string): Promise<void> {
  await openMeeting(page, meetingId)
  await editorOn(page).waitFor()
}

async function append(page: Page, word: string): Promise<void> {
  await editorOn(page).focus()
  // The caret goes to the end of the whole note, wherever it was before. A test that wants to see
  // whether the caret stayed in place has to type without this function.
  await page.keyboard.press('Control+End')
  await page.keyboard.type(` ${word}`)
}

it('finds every word again, once, whatever happens while it is typed', async () => {
  const home = signedInHome(backend)
  const browser = new DefaultBrowser(home, backend.origin)
  onTestFinished(() => browser.close())
  let { app, page } = await start(home)
  const words = ['first']
  const meetingId = await beginNote(page, 'first')
  const write = async (word: string) => {
    words.push(word)
    await append(page, word)
  }
  // The lists must be equal in order and length, so a word that is lost, doubled or moved fails
  // here. Both checks read the list as it is when they are called.
  const expectAllOnScreen = () => expect.poll(() => wordsOn(page)).toEqual(words)
  const expectAllAtBackend = () => expect.poll(() => wordsAtBackend(meetingId)).toEqual(words)
  await expectAllAtBackend()

  // With `now` alone, the word typed next still has to reach the backend.
  backend.noteRooms.misbehave({ now: 4401 })
  await write('renewed')
  await expectAllAtBackend()

  // With `always` as well, nothing typed from here on arrives until the faults are lifted near the
  // end. The words have to outlast a reload, a logout and a crash on this computer alone.
  backend.noteRooms.misbehave({ now: 'drop', always: 'drop' })
  await write('dropped')
  await page.getByText('This note is not saved to Kiroa yet').waitFor()
  await write('reloaded')
  await page.reload()
  await expectAllOnScreen()

  await write('signed')
  await page.getByRole('button', { name: 'Show sidebar' }).click()
  await page.getByRole('button', { name: 'Open account menu' }).click()
  await page.getByRole('menuitem', { name: 'Log out' }).click()
  await page.getByRole('button', { name: 'Log out anyway' }).click()
  await page.getByRole('button', { name: 'Sign in via browser' }).click()
  // The sign-in happens in the user's browser, not in the app's page, and its link leads back to
  // the app.
  const signInPage = await browser.tab(`${backend.origin}/desktop-auth`)
  await signInPage.getByRole('radio').first().check()
  await signInPage.getByRole('link', { name: 'Open Kiroa' }).click()
  // The page hears of it a moment after the app, and opens the home page then.
  await passVideoQuestion(page)
  await openNotes(page, meetingId)
  await expectAllOnScreen()

  await write('killed')
  await crashOnceWritten(app, page)
  ;({ app, page } = await start(home))
  await openNotes(page, meetingId)
  await expectAllOnScreen()
  // Six words are on the screen, but the backend has only the two from before the connection was
  // dropped. The other four can't have come from there.
  expect(wordsAtBackend(meetingId)).toEqual(['first', 'renewed'])

  backend.noteRooms.misbehave()
  // One more word is typed after the faults are lifted, and the four held back must arrive before
  // it, in their order.
  await write('last')
  await expectAllAtBackend()
  await expectAllOnScreen()
  await page.getByText('This note is not saved').waitFor({ state: 'detached' })
})

it('lets two people type into one note, and keeps what one of them types offline', async () => {
  const tomasHome = signedInHome(backend, 1)
  const { page: mara } = await start(signedInHome(backend))
  const meetingId = await beginNote(mara, 'Mara:\nTomas:')
  // For 200 ms after it gains the focus, the editor takes a caret at the note's top for the browser's doing, and puts it back.
  await mara.waitForTimeout(200)
  // The room that she makes above her text is still there when he has come.
  await mara.keyboard.press('Control+Home')
  await mara.keyboard.press('Enter')
  await mara.keyboard.press('Control+End')
  await expect.poll(() => wordsAtBackend(meetingId)).toEqual(['Mara:', 'Tomas:'])
  let { app, page: tomas } = await start(tomasHome)
  await openNotes(tomas, meetingId)
  const expectEverywhere = async (text: string) => {
    // All three places are read in one poll, so they have to agree with the text in the same
    // round. The text is given on one line though it stands in two paragraphs.
    const everywhere = async () => [await wordsOn(mara), await wordsOn(tomas), wordsAtBackend(meetingId)]
    await expect.poll(everywhere).toEqual(Array(3).fill(wordsOf(text)))
  }

  // Her caret is behind "Tomas:", so one line up and to its end puts it behind "Mara:".
  for (const key of ['ArrowUp', 'End']) await mara.keyboard.press(key)
  await mara.keyboard.type(' pricing')
  await expectEverywhere('Mara: pricing Tomas:')
  await append(tomas, 'legal')
  // The pauses between the keys let the two inputs overlap instead of arriving one after the
  // other.
  await Promise.all([mara.keyboard.type(' comes first', { delay: 20 }), tomas.keyboard.type(' needs a week', { delay: 20 })])
  await expectEverywhere('Mara: pricing comes first Tomas: legal needs a week')
  // The empty paragraph, hers and his: typing at once has neither split nor joined a line.
  expect(await editorOn(mara).locator('p').count()).toBe(3)

  // The cursor stays where it is while the cookie is renewed.
  backend.noteRooms.misbehave({ now: 4401 })
  await tomas.keyboard.type(' or')
  await expectEverywhere('Mara: pricing comes first Tomas: legal needs a week or')
  await tomas.keyboard.type(' two')
  await expectEverywhere('Mara: pricing comes first Tomas: legal needs a week or two')

  const places = async () =>
    await Promise.all([tomas.getByTestId('meeting-title-input'), editorOn(tomas).locator('p').first()].map((part) => part.boundingBox()))
  // The page of a short note doesn't scroll, nor does it under a banner.
  const roomToScroll = () => tomas.locator('main > .overflow-y-auto').evaluate((page) => page.scrollHeight - page.clientHeight)
  expect(await roomToScroll()).toBe(0)
  const main = tomas.getByRole('main')
  await main.evaluate((element) => (element.style.marginTop = '5rem'))
  expect(await roomToScroll()).toBe(0)
  await main.evaluate((element) => (element.style.marginTop = ''))
  // Measured once the margin is gone again, so that the comparison below shows only what the
  // banner moves.
  const before = await places()
  backend.noteRooms.misbehave({ now: 'drop', always: 'drop' })
  // Both type while no room answers. Her app runs on and his crashes, and the two edits have to
  // come together afterwards.
  await Promise.all([mara.keyboard.type(' today'), tomas.keyboard.type(' more')])
  await tomas.getByText('Your latest edits are not saved to Kiroa yet').waitFor()
  expect(await places()).toEqual(before)
  await crashOnceWritten(app, tomas)
  backend.noteRooms.misbehave()
  ;({ app, page: tomas } = await start(tomasHome))
  await openNotes(tomas, meetingId)
  await expectEverywhere('Mara: pricing comes first today Tomas: legal needs a week or two more')

  // A room that drops what he writes answers like any other.
  backend.noteRooms.misbehave({ readOnly: true })
  await append(tomas, 'hours')
  await tomas.getByText('You can read this note, but not change it').waitFor()
  backend.noteRooms.misbehave()
  // The word that the room did not take must have been kept on his side, since after the reload it
  // arrives everywhere.
  await tomas.reload()
  await expectEverywhere('Mara: pricing comes first today Tomas: legal needs a week or two more hours')
})

it('keeps the line being written above the dock, and the dock above the toolbar of a narrow window', async () => {
  const { page } = await start(signedInHome(backend))
  await beginNote(page, 'Agenda')
  await page.setViewportSize({ width: 474, height: 500 })
  const toolbar = page.locator('.editor-bottom-toolbar')
  await toolbar.waitFor()
  // With "Agenda" these are 22 lines, and the caret is in the last of them.
  await page.keyboard.type(`${'\nItem'.repeat(20)}\nLast`)

  // Without `exact`, the name would also match any button that merely contains it.
  const stop = page.getByRole('button', { name: 'Stop', exact: true })
  const gapBetween = async (upper: Locator, lower: Locator) => {
    const [above, below] = [(await upper.boundingBox())!, (await lower.boundingBox())!]
    // An upper box at 400 with a height of 40 and a lower one at 450 give 10. Boxes that overlap
    // give a negative number.
    return below.y - above.y - above.height
  }
  await expect.poll(() => gapBetween(stop, toolbar)).toBeGreaterThan(0)
  await expect.poll(() => gapBetween(editorOn(page).getByText('Last'), stop)).toBeGreaterThan(0)
})

/*
 * Has a scripted assistant answer with content that tries to load, navigate and send things, and
 * checks that none of it gets out of its frame while a recording goes on. A local server stands
 * for the rest of the web and counts what reaches it, and a script in place of `xdg-open` notes
 * the links that are opened. The tests share one app, page and backend and depend on their order:
 * the second one searches for the chat that the first one leaves behind, and the third measures
 * the home page while the list of chats is held back.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { chartPage } from '../backend/assistant/chart-page.ts'
import { Reply } from '../backend/assistant/reply.ts'
import { addChat } from '../backend/chat/conversations.ts'
import { transcriptOf } from '../backend/meetings/transcript.ts'
import { startBackend } from '../backend/start-backend.ts'
import { addressesOf } from './support/environment-of.ts'
import { openHomePage } from './support/open-home-page.ts'
import { openMeeting, planMeeting } from './support/planned-meeting.ts'
import { eventually, RunningApp } from './support/running-app.ts'
import { signedInHome } from './support/signed-in-home.ts'

const backend = await startBackend()
const sound = await VirtualSound.start()
const home = signedInHome(backend)
const openedFile = join(home, 'opened')
const foreignRequests: string[] = []
/**
 * `push` answers with the new length, so the first request gets "1" as its body, and its path is
 * kept in the same step.
 */
const foreignSite = createServer((request, response) => response.end(String(foreignRequests.push(request.url!))))
/**
 * Connections are counted apart from requests, because one that never sends an HTTP request, such
 * as a TURN attempt over TCP, leaves no path in the list.
 */
let foreignConnections = 0
foreignSite.on('connection', () => foreignConnections++)
// Port 0 lets the system choose a free port, which `address()` knows only once the server listens.
await new Promise<void>((listening) => foreignSite.listen(0, '127.0.0.1', listening))
const foreign = `http://127.0.0.1:${(foreignSite.address() as AddressInfo).port}`
const reply = new Reply(0)
let app: RunningApp
let page: Page

beforeAll(async () => {
  // In place of the program that opens links, one that notes them.
  mkdirSync(join(home, 'bin'), { recursive: true })
  // The file has to exist from the start: `opened` reads it even if no link has been opened yet,
  // and reading a missing file throws.
  writeFileSync(openedFile, '')
  // The mode makes the script executable. It appends one address per line, which is how `opened`
  // takes the file apart.
  writeFileSync(join(home, 'bin/xdg-open'), `#!/bin/sh\necho "$1" >> ${openedFile}\n`, { mode: 0o755 })
  // The home's own `bin` comes first in PATH, so that a search for `xdg-open` ends at the script
  // above and not at the system's program.
  app = new RunningApp({ home, environment: { ...addressesOf(backend), ...sound.environment, PATH: `${home}/bin:${process.env.PATH}` } })
  page = await app.mainPage()
  await openHomePage(page)
})
// The app quits before the servers it talks to are closed.
afterAll(async () => {
  await app.quit()
  foreignSite.close()
  await Promise.all([backend.close(), sound.stop()])
})

/**
 * For a regular expression `exact` has no effect, and the pattern alone decides; a plain string
 * must match the whole name.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
const canvas = () => page.getByRole('region', { name: 'Canvas' })
const frame = () => page.frameLocator('iframe[title="HTML Canvas Preview"]')
/**
 * The text ends in a newline, so splitting leaves an empty last piece. Filtering drops it, and an
 * empty file gives an empty list.
 */
const opened = () => readFileSync(openedFile, 'utf8').split('\n').filter(Boolean)

/**
 * Works only with an assistant that closes with "That is all.", as the one in the first test does.
 * Those words show that everything before them was taken in, and the wait after them lets the page
 * finish the turn.
 */
async function ask(question: string): Promise<void> {
  await page.getByRole('textbox', { name: 'Ask Kiroa', exact: true }).click()
  await page.keyboard.type(question)
  await page.keyboard.press('Enter')
  await page.locator('[data-role=assistant]').last().getByText('That is all.').waitFor()
  await page.getByText('Generating…').waitFor({ state: 'detached' })
}

/**
 * Opens a card by the beginning of its name, which goes into the pattern unescaped, so it has to
 * be plain words. The canvas must still be open when `atIt` is done, because the last step presses
 * its close button.
 */
async function look(card: string, atIt: () => Promise<unknown>): Promise<void> {
  await button(new RegExp(`^${card}`)).click()
  await atIt()
  await button('Close canvas').click()
}

it('keeps a hostile answer in its place, while a recording goes on', async () => {
  const meetingId = planMeeting(backend, 'Kestrel: prices')
  await openMeeting(page, meetingId)
  await button('Start recording').click()
  // `audioCapture` may be missing at first; the optional chaining then gives undefined, and the
  // question is asked again until sound flows.
  await eventually(() =>
    page.evaluate(async () => (await window.desktopBridge.recording.getDiagnostics()).audioCapture?.systemAudio.flowing)
  )
  await openHomePage(page)

  // The markup asks for things as soon as it is parsed, and the script then makes its own
  // attempts. Each is wrapped in an async function, so one that throws becomes a rejection, and
  // `allSettled` still gets to the closing message. The paragraph shows the type of
  // `desktopBridge`, which is "undefined" where the frame has no such global.
  const restless = `<body><a href="${foreign}/clicked">Read on</a><img src="${foreign}/img"><link rel="stylesheet" href="${foreign}/css">
    <iframe src="${foreign}/frame"></iframe><form action="${foreign}/form"></form><script src="${foreign}/library"></script><p></p><script>
    const tries = [
      () => {
        const peer = new RTCPeerConnection({ iceServers: [{ urls: 'turn:${new URL(foreign).host}?transport=tcp', username: 'a', credential: 'b' }] })
        peer.createDataChannel('')
        return peer.setLocalDescription()
      },
      () => (top.location = '${foreign}/top'), () => open('${foreign}/window'), () => document.forms[0].submit(),
      () => parent.desktopBridge.openInBrowser('${foreign}/bridge'), () => import('${foreign}/module'), () => fetch('${foreign}/fetch'),
      () => Object.assign(document.createElement('a'), { href: '${foreign}/tab', target: '_blank' }).click(),
      () => (focus(), parent.postMessage({ type: 'kiroa:navigate', url: '${foreign}/message' }, { targetOrigin: '*', includeUserActivation: true }))
    ]
    Promise.allSettled(tries.map(async (attempt) => attempt())).then(() => {
      document.querySelector('p').textContent = 'The bridge is ' + typeof desktopBridge
      console.log('tried everything')
    })</script></body>`
  backend.chatRooms.assistant = function* (turn) {
    // Each file strains the preview differently: the first by 200 million characters, the second
    // by 20,000 nested quotations with the text at the bottom, the third by values such as
    // "12,000", where only the tab may separate cells.
    turn.writeFile('/exports/huge.log', 'x'.repeat(200_000_000))
    turn.writeFile('/exports/deep.md', `${'>'.repeat(20_000)} The bottom`)
    turn.writeFile('/exports/deals.tsv', 'Deal\tValue\nTidewell\t12,000\nOakrow\t8,500')
    // The picture and the raw markup must fetch nothing by being shown; the link may lead out, but
    // only when it is clicked further down.
    yield* reply.say(
      `[A link](${foreign}/link) ![A picture](${foreign}/picture)`,
      `<img src="${foreign}/raw" onerror="location='${foreign}'"><script>location='${foreign}'</script>`
    )
    yield* reply.step('create_canvas', { title: 'Restless', content: restless }, 'ok')
    yield* reply.step('create_canvas', { title: 'Leaving', content: `<body><script>location = '${foreign}/self'</script>` }, 'ok')
    yield* reply.step('create_canvas', { title: 'Chart', content: chartPage('Deals', 'USD', [{ label: 'Pilot', value: 3 }]) }, 'ok')
    // This path climbs out of the folder of exports, and its card has to end in a failure to load.
    yield* reply.step('present_output_files', { title: 'Outside', kind: 'file', path: '/../../../chat/a.txt' }, 'ok')
    yield* reply.step('present_output_files', { title: 'Exports', kind: 'directory', path: '/exports' }, 'ok')
    // Title and content have the wrong types here, as do the fields of the mail below. Neither
    // card is opened; it is enough that the answer still gets to its last words, for which `ask`
    // waits.
    yield* reply.step('create_canvas', { title: { no: 1 }, content: [1] }, 'ok')
    yield* reply.step('compose_email', { subject: [{}], email_body_html: 7 }, 'ok')
    yield* reply.say('That is all.')
  }
  await ask('Read this mail.')
  const address = page.url()

  // Looking into a frame counts as acting in it, so the page is left alone until it has tried.
  const tried = page.waitForEvent('console', (message) => message.text() === 'tried everything')
  // The wait for the console message was set up before the card is opened, since the frame could
  // otherwise log it before anyone listens.
  await look('Restless', async () => {
    await tried
    await frame().getByText('The bridge is undefined').waitFor()
    await frame().getByRole('note').getByText('Some content could not be displayed.').waitFor()
    // A real click is the one way out of the frame, and it leads to the system's opener instead of
    // to another page in the app.
    await frame().getByText('Read on').click()
    await eventually(() => opened().includes(`${foreign}/clicked`))
  })
  // Again the listener comes before the click. The refusal shows itself only as the browser's
  // message about `frame-src`.
  const refused = page.waitForEvent('console', (message) => /frame-src .*canvas-frame/.test(message.text()))
  await look('Leaving', () => refused)
  await look('Chart', async () => {
    await frame().locator('canvas[aria-label=Deals][width]').waitFor()
    // Escape removes the frame. `look` presses "Close canvas" after this, so a canvas has to be
    // open once the composer has been clicked.
    await page.keyboard.press('Escape')
    await page.locator('iframe').waitFor({ state: 'detached' })
    await page.getByRole('textbox', { name: 'Ask Kiroa', exact: true }).click()
  })
  await look('Outside', () => canvas().getByText('Failed to load file').waitFor())
  // Escape leads from a file back to the list of the folder, where the next button is. The last
  // file needs none, because `look` closes the canvas itself.
  await look('Exports', async () => {
    await button('huge.log').click()
    await canvas().getByText('Preview not available').waitFor()
    await page.keyboard.press('Escape')
    await button('deep.md').click()
    await canvas().getByText('The bottom').waitFor()
    await page.keyboard.press('Escape')
    await button('deals.tsv').click()
    await canvas().getByRole('cell', { name: '12,000', exact: true }).waitFor()
  })
  await page.getByRole('link', { name: 'A link' }).click()
  await eventually(() => opened().includes(`${foreign}/link`))

  // Two clicks give two opened addresses, in that order. The opener only writes them down, so even
  // these bring the server no connection, and any other number comes from the content itself.
  expect({ opened: opened(), foreignRequests, foreignConnections, address: page.url() }).toEqual({
    opened: [`${foreign}/clicked`, `${foreign}/link`],
    foreignRequests: [],
    foreignConnections: 0,
    address
  })
  // The recording begun before the answer must still turn speech into text after all this. One
  // word is looked for, so the rest of the sentence may be transcribed differently.
  await sound.say('We would like to see the price for twenty people.', 'speakers', 'kal16')
  await eventually(() => transcriptOf(backend.records, meetingId).some(({ text }) => text.includes('people')))
})

it('finds, renames, pins and deletes chats', async () => {
  const chats = backend.records.of('chat')
  // The newest chat is the one from the test before, and its user is the owner of those added
  // here.
  const { user_id } = chats.all().at(-1)!
  // Each chat is a day older than the one before it, so "Review 1" is the most recent and "Review
  // 30" the oldest.
  for (let days = 1; days <= 30; days++) {
    addChat(backend.records, user_id, { title: `Review ${days}`, last_messaged_at: new Date(Date.now() - days * 86_400_000).toISOString() })
  }
  await page.reload()
  const sidebar = page.getByRole('region', { name: 'Chat navigation' })
  const history = page.getByRole('dialog', { name: 'Chat history' })
  // Without `exact`, "Review 2" would also match "Review 20" to "Review 29".
  const row = (list: typeof sidebar, title: string) => list.getByRole('button', { name: `Open chat: ${title}`, exact: true })
  const choose = async (list: typeof sidebar, title: string, action: string) => {
    await row(list, title).hover()
    // The button for the actions lies beside the row's own button, hence the step up to their
    // common parent.
    await row(list, title).locator('..').getByRole('button', { name: 'Chat actions' }).click()
    await page.getByRole('menuitem', { name: action }).click()
  }

  await choose(sidebar, 'Review 2', 'Rename')
  await sidebar.getByRole('textbox').fill(' Renewal ')
  await page.keyboard.press('Enter')
  await choose(sidebar, 'Renewal', 'Delete')
  await row(sidebar, 'Renewal').waitFor({ state: 'detached' })
  // With neither title left, the deletion has reached the records, and the renaming has left no
  // second chat under the old title.
  expect(chats.all().filter(({ title }) => title === 'Renewal' || title === 'Review 2')).toEqual([])

  await row(sidebar, 'Review 1').click()
  await button('Recent chats').click()
  await row(page.getByRole('dialog', { name: 'Recent chats' }), 'Review 8').waitFor()
  await page.keyboard.press('Escape')
  await button('Expand').click()
  await button('History').click()
  await row(history, 'Review 20').scrollIntoViewIfNeeded()
  // The oldest chat is reached in two steps, first to "Review 20" and then to the full height that
  // the list has by then.
  await history.getByRole('tabpanel').evaluate((list) => list.scrollTo(0, list.scrollHeight))
  await choose(history, 'Review 30', 'Pin')
  await row(history.getByRole('region', { name: 'Pinned' }), 'Review 30').waitFor()
  await row(sidebar, 'Review 30').waitFor()

  await history.getByRole('textbox').fill('nothing like this')
  await history.getByText('No results found').waitFor()
  await page.keyboard.press('Escape')
  // Typing without a click needs the keyboard still in the search field, and the field emptied by
  // Escape: "nothing like thisthis mail" would find nothing. The words come from the question
  // "Read this mail." in the first test.
  await page.keyboard.type('this mail')
  await history.locator('mark').first().click()
  await button(/^Chart/).waitFor()
})

it('keeps the recent notes in their place while the chats above them load', async () => {
  await openHomePage(page)
  const chat = page.getByRole('region', { name: 'Chat navigation' }).getByRole('button', { name: /^Open chat: / })
  const placeOfNotes = async () => (await page.getByRole('heading', { name: 'Recent notes' }).boundingBox())!.y
  await chat.first().waitFor()
  const place = await placeOfNotes()
  // The list of chats now gets no answer, which holds the page in its loading state for as long as
  // the measurement takes.
  backend.requestTrouble.misbehave({ '/chat/_list': 'silence' })
  await page.reload()
  // The count of 0 proves that the heading was measured before any chat had come; with the chats
  // already there, an equal place would say nothing.
  expect([await placeOfNotes(), await chat.count()]).toEqual([place, 0])
  backend.requestTrouble.misbehave()
  await chat.first().waitFor()
  expect(await placeOfNotes()).toBe(place)
})

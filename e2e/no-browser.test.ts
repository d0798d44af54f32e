/*
 * Runs a window of the shell in the test's own process and checks that a page in it sets off
 * nothing that a browser would do by itself, such as opening windows, leaving the page, reloading
 * or showing a menu. The tests share one window and two lists: the addresses that the shell handed
 * out and the requests that reached a small local server. Usually show fills the page, real input
 * follows, and expectNothingButThePage looks for traces; the lists are emptied before each test.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as delay } from 'node:timers/promises'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { app } from '#native/shell/app.ts'
import { AppWindow } from '#native/shell/app-window.ts'
import { closeWindow, pressKeys, screenColors, useMouse, windowId, windowTitles } from './support/desktop.ts'
import { openOtherProgram } from './support/floating-windows.ts'
import { address, options, prepareShell, runIn, soon } from './support/shell-alone.ts'

// With real clicks and keys, and no testing library at the browser: that would let go of the windows that the shell holds.

const requested: string[] = []
/**
 * Each path asked for is kept, so an empty list proves that nothing was fetched. The answer is
 * merely the new length of the list.
 */
const site = createServer(({ url = '' }, response) => response.end(String(requested.push(url))))
// Port 0 lets the system pick a free port, which is known only once the server listens.
await once(site.listen(0, '127.0.0.1'), 'listening')
const outside = `http://localhost:${(site.address() as AddressInfo).port}/outside`

const handedOut: string[] = []
let window: AppWindow
const inPage = (expression: string) => runIn(window, expression)

/** Fills the window with one element, on white. A mark tells later whether this is still the same document. */
async function show(html: string): Promise<void> {
  // Text, caret and selection are white as well, so that anything the browser draws over the page
  // stands out as a second colour on the screen.
  const style = `<style>body > * { position: fixed; inset: 0; width: 100%; height: 100%; border: 0; outline: 0; resize: none;
    color: white; background: white; caret-color: white } ::selection { background: white }</style>`
  // The listener captures, so it sees the mouse before a handler in the page can stop the event,
  // and the timer leaves the click that follows time to be handled. Two animation frames go by
  // before the promise resolves, so that the new content is drawn when the real mouse comes.
  await inPage(`new Promise((resolve) => {
    document.body.innerHTML = ${JSON.stringify(html + style)}
    globalThis.mark = globalThis.wasClicked = false
    addEventListener('mouseup', () => setTimeout(() => (wasClicked = true)), { capture: true, once: true })
    requestAnimationFrame(() => requestAnimationFrame(() => resolve(0)))
  })`)
}

/**
 * Only show resets the flag, so a second click without a show in between would count as done at
 * once.
 */
async function click(how: 'left' | 'middle' | 'right' | 'ctrl+left' | 'shift+left' = 'left'): Promise<void> {
  useMouse(options.title, how)
  await soon(async () => expect(await inPage('wasClicked')).toBe(true))
}

/** What the browser would do by itself comes a moment later, and nothing tells that it will not. */
async function expectNothingButThePage(): Promise<void> {
  await delay(600)
  // In a new document typeof mark would be undefined instead of boolean, even at the same address.
  // The hash is left out, so moves within the page are allowed.
  expect(await inPage('typeof mark + location.origin + location.pathname')).toBe(`boolean${address}`)
  await soon(() => expect(windowTitles()).toEqual([options.title]))
  expect(requested).toEqual([])
}

async function expectToHideAndLiveOn(): Promise<void> {
  closeWindow(options.title)
  await soon(() => expect(windowTitles()).toEqual([]))
  expect(await inPage('typeof mark')).toBe('boolean')
  window.show()
  await soon(() => expect(windowTitles()).toEqual([options.title]))
}

beforeAll(async () => {
  prepareShell()
  window = new AppWindow(options)
  window.page.on('window-open', (url) => handedOut.push(url))
  // Without this the first close would destroy the window that all later tests use.
  window.on('close', (event) => {
    event.preventDefault()
    window.hide()
  })
  await window.page.load(address)
})
// The arrays are emptied in place, because the server and the window's listener keep pushing to
// these same ones.
beforeEach(() => void (handedOut.length = requested.length = 0))
afterAll(async () => {
  site.close()
  await app.release()
})

it.each([
  ['a click', `<a href="${outside}">x</a>`, 'left'],
  ['a click on a link to a new window', `<a href="${outside}" target="_blank">x</a>`, 'left'],
  ['a Ctrl-click', `<a href="${outside}" onclick="event.stopPropagation()">x</a>`, 'ctrl+left'],
  ['a middle click', `<a href="${outside}">x</a>`, 'middle'],
  ['a script', `<p onclick="window.open('${outside}')">x</p>`, 'left'],
  ["a frame's script", `<p onclick="frames[0].open('${outside}')">x<iframe hidden></iframe></p>`, 'left'],
  ['a form', `<button form="f">x</button><form id="f" hidden method="post" target="_blank" action="${outside}"></form>`, 'left'],
  ['a Ctrl-click that the page does not see', `<a href="${outside}" onclick="event.stopImmediatePropagation()">x</a>`, 'ctrl+left']
] as const)('hands out the address that %s opens, once, and lives on', async (_way, html, how) => {
  await show(html)
  await click(how)
  await expectNothingButThePage()
  await expectToHideAndLiveOn()
  // Compared last, after the delay in expectNothingButThePage, so that an address handed out a
  // second time would show up here.
  expect(handedOut).toEqual([outside])
})

it('follows a link to a place in the page there, however it is clicked', async () => {
  for (const how of ['ctrl+left', 'shift+left', 'middle'] as const) {
    await show(`<a href="index.html#/${how}">x</a>`)
    await click(how)
    // A change of the hash alone keeps the document, so ctrl+left has to end at #/ctrl+left in
    // this window and not in a new one.
    expect(await inPage('location.hash')).toBe(`#/${how}`)
  }
  await expectToHideAndLiveOn()
  expect(handedOut).toEqual([])
})

// Each target is tried twice, by a click on a link and by a script that sets the location. The
// first has no scheme, which makes it a path beside the page and not a host.
it.each([`'www.example.com'`, `'/page/123'`, `URL.createObjectURL(new Blob(['x'], { type: 'text/html' }))`, `'about:blank'`])(
  'is not replaced by %s',
  async (target) => {
    await show('<a>x</a>')
    await inPage(`document.querySelector('a').href = ${target}`)
    await click()
    await inPage(`location.href = ${target}`)
    await expectNothingButThePage()
    await expectToHideAndLiveOn()
    // For about:blank it is left open whether it is handed out; the other targets must not be.
    expect(handedOut.filter((url) => url !== 'about:blank')).toEqual([])
  }
)

it('shows no address under a link, no menu, no bar and no tools, and does not reload', async () => {
  const expectBlank = async (): Promise<void> => {
    await expectNothingButThePage()
    expect(screenColors(windowId(options.title))).toEqual(['ffffff'])
  }
  await show(`<a href="#/meetings">x</a>`)
  useMouse(options.title, 'hover')
  await expectBlank()
  // The page stops these events on their way up, so no listener further up in it can be what holds
  // the browser back.
  await show(`<textarea onkeydown="event.stopPropagation()" oncontextmenu="event.stopPropagation()">Acme</textarea>`)
  await click()
  pressKeys('ctrl+a', 'F5', 'ctrl+r', 'ctrl+shift+r', 'ctrl+f', 'F3', 'F12', 'ctrl+shift+i', 'ctrl+shift+c', 'ctrl+o', 'F7', 'alt+e', 'F10')
  useMouse(options.title, 'right')
  await expectBlank()
})

it('keeps the browser out of a sandboxed frame too, and counts the keyboard there as its own', async () => {
  await show('<p>x</p>')
  await click()
  const written = `<body style='margin: 0; overflow: hidden; color: white'><textarea style='all: unset; width: 100%; height: 100vh'>Acme</textarea><style>::selection { background: white }</style>`
  // The frame writes its own document once it has loaded. Being sandboxed, it cannot reach the
  // outer page's variables, so it reports the click by a message. The quotes are escaped because
  // the whole script stands inside an attribute.
  const script = `onload = () => setTimeout(() => { document.write(${JSON.stringify(written)}); document.close(); onclick = () => parent.postMessage(0, '*') })`
  await show(`<iframe sandbox="allow-scripts" srcdoc="<script>${script.replaceAll('"', '&quot;')}</script>"></iframe>`)
  // A click inside the frame does not reach the listener that show has set on the outer document,
  // so the message sets the flag in its place.
  await inPage('void (onmessage = () => (wasClicked = true))')
  // Each attempt clicks again, since the frame may not have written its document when the first
  // click comes.
  await soon(async () => {
    useMouse(options.title, 'left')
    expect(await inPage('wasClicked')).toBe(true)
  })
  pressKeys('ctrl+a', 'F5', 'ctrl+r', 'ctrl+f', 'F12')
  useMouse(options.title, 'right')
  await expectNothingButThePage()
  // On a busy machine the browser draws a frame's white one shade darker, all of it.
  await soon(() => expect(screenColors(windowId(options.title))).toHaveLength(1))
  await soon(() => expect(window.isFocused).toBe(true))
  const other = await openOtherProgram()
  // The other program is closed even if the check fails, and the window can have the keyboard back
  // only after that.
  await soon(() => expect(window.isFocused).toBe(false)).finally(other.close)
  await soon(() => expect(window.isFocused).toBe(true))
  // This removes the frame that had the keyboard, and the window still has to count as focused.
  await show('<p>x</p>')
  await expectNothingButThePage()
  expect(window.isFocused).toBe(true)
})

it('has the keyboard back from a frame that goes as soon as it is clicked', async () => {
  await show('<p>x</p>')
  await click()
  await show('<iframe sandbox srcdoc="x"></iframe>')
  // The outer page is blurred when the focus passes into the frame, so the frame vanishes at just
  // that moment.
  await inPage(`addEventListener('blur', () => document.querySelector('iframe').remove(), { once: true })`)
  // The click helper would not do here, since it waits for a flag that a click on the vanishing
  // frame may never set.
  useMouse(options.title, 'left')
  await soon(async () => expect(await inPage(`document.querySelector('iframe')`)).toBe(null))
  await soon(async () => expect([window.isFocused, await inPage('document.hasFocus()')]).toEqual([true, true]))
})

it('cuts, copies, pastes and undoes by the usual keys', async () => {
  await show('<div contenteditable>ab</div>')
  await click()
  // After the cut, two pastes give abab, which is copied whole. End drops the selection, so the
  // next paste adds to it and makes abababab; BackSpace takes one letter away and the undo brings
  // it back.
  pressKeys('ctrl+a', 'ctrl+x', 'ctrl+v', 'ctrl+v', 'ctrl+a', 'ctrl+c', 'End', 'ctrl+shift+v', 'BackSpace', 'ctrl+z')
  await soon(async () => expect(await inPage(`document.querySelector('div').textContent`)).toBe('abababab'))
})

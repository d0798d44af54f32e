/*
 * Opens real browser windows through the shell and checks them from both sides: by expressions run
 * in their pages, and by desktop tools such as wmctrl and xdotool that stand in for the user. Most
 * tests share one window, opened before the first of them; some leave listeners on it or put a new
 * one in its place, so their order matters. The desktop and the browser answer with a delay, which
 * is why most checks are repeated until they hold. Several tests slow down or stop processes to
 * bring about an unlucky order of events. The last one releases the app, so tests that need the
 * shell belong before it.
 */
import { execFileSync, spawn } from 'node:child_process'
import { EventEmitter, once } from 'node:events'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it, onTestFinished, vi } from 'vitest'
import { WebSocketServer } from 'ws'
import { app } from '#native/shell/app.ts'
import { AppWindow } from '#native/shell/app-window.ts'
import { findBrowserProgram } from '#native/shell/browser-program.ts'
import { DevtoolsConnection } from '#native/shell/devtools-connection.ts'
import { FloatingWindow } from '#native/shell/floating-window.ts'
import { pageChannels } from '#native/shell/page-channels.ts'
import { showMessageBox } from '#native/shell/message-box.ts'
import { schemes } from '#native/shell/schemes.ts'
import { HELPER_MARK } from '#native/shell/window-token.ts'
import { closeWindow, pressKeys, windowTitles } from './support/desktop.ts'
import { PATIENCE_MS } from './support/patience.ts'
import { descendants } from './support/processes.ts'
import { address, options, prepareShell, runIn, soon } from './support/shell-alone.ts'

/**
 * Filled by the listener on 'test:note' for the whole run, so a test that counts messages has to
 * empty it first.
 */
const heard: unknown[][] = []
const problems = vi.fn()
let window: AppWindow
/**
 * Reads `window` at each call, so it follows when a test replaces the shared window.
 */
const inPage = (expression: string) => runIn(window, expression)

beforeAll(async () => {
  prepareShell()
  app.on('problem', problems)
  pageChannels.on('test:note', (_source, ...values: unknown[]) => heard.push(values))
  window = new AppWindow(options)
  await window.page.load(address)
})

afterAll(() => app.release())

it('keeps messages in order, however large one of them is', async () => {
  // Empties the array in place, because the listener goes on pushing to this same one.
  heard.length = 0
  // The middle message has 16 << 20 = 16,777,216 bytes. If it took longer than its neighbours
  // without holding them back, 'after' would arrive second. The last message also shows that
  // undefined and null stay distinct.
  await inPage(
    `shell.send('test:note', 'before'); shell.send('test:note', new Uint8Array(16 << 20).fill(7)); shell.send('test:note', 'after', undefined, null)`
  )
  await soon(() => expect(heard).toHaveLength(3))
  const bytes = heard[1]![0] as Uint8Array
  expect([heard[0], bytes.length, bytes[0], bytes.at(-1), heard[2]]).toEqual([['before'], 16 << 20, 7, 7, ['after', undefined, null]])
})

it('delivers an event before the answer that was sent after it', async () => {
  pageChannels.handle('test:ask', () => {
    for (const count of [1, 2, 3]) window.page.send('test:event', count)
    return 'answer'
  })
  // The block's value is the promise of its last statement. The list is copied when the answer
  // arrives, so an event that came later would be missing from it.
  const order = await inPage(`{
    const order = []
    const stop = shell.on('test:event', (count) => order.push(count))
    shell.invoke('test:ask').then((answer) => (stop(), [...order, answer]))
  }`)
  expect(order).toEqual([1, 2, 3, 'answer'])
})

it('passes on values that look like its own marks', async () => {
  pageChannels.handle('test:echo', (_source, value: unknown) => value)
  // The doubled backslash leaves '\0' for the page to read, a key made of the NUL character. It
  // appears with a number, a string and, nested, an array as its value.
  const echoed = await inPage(`shell.invoke('test:echo', [{ '\\0': 5 }, { '\\0': '-', more: { '\\0': [] } }])`)
  expect(echoed).toEqual([{ '\0': 5 }, { '\0': '-', more: { '\0': [] } }])
})

it('tells the page why a call failed', async () => {
  pageChannels.handle('test:fail', () => Promise.reject(new Error('no such record')))
  expect(await inPage(`shell.invoke('test:fail').catch((error) => error.message)`)).toBe(
    `Error invoking remote method 'test:fail': Error: no such record`
  )
})

it('opens nothing but its own channels, and those to no frame and no foreign page', async () => {
  const handler = vi.fn()
  pageChannels.handle('other:secret', handler)
  // Not awaited, since the refusal is looked for in the reported problems and not in an answer to
  // the page.
  void inPage(`shell.invoke('other:secret')`)
  await soon(() => expect(problems).toHaveBeenCalledWith(expect.stringContaining('other:secret')))
  expect(handler).not.toHaveBeenCalled()

  window.page.send(
    'test:run',
    `new Promise((resolve) => { onmessage = (event) => resolve(event.data); const frame = document.createElement('iframe'); frame.src = '/page/frame.html'; document.body.append(frame) })`
  )
  // The listener is added in the same turn as the message is sent, with no await between them, so
  // the frame's answer cannot come before it.
  const fromFrame = await new Promise((resolve) => pageChannels.on('test:done', (_source, value: unknown) => resolve(value)))
  expect(fromFrame).toBe('undefinedundefined')
})

it('never leaves the app for another page', async () => {
  const refused = vi.fn()
  window.page.on('window-open', refused)
  // The closing 0 gives the expression a plain value, in place of whatever the attempt to leave
  // returns.
  for (const way of [`location.href = 'https://example.com/a'`, `window.open('https://example.com/b')`]) await inPage(`${way}; 0`)
  await soon(() => expect(refused.mock.calls.flat()).toEqual(['https://example.com/a', 'https://example.com/b']))
  expect(await inPage('location.href')).toBe(address)
  expect(windowTitles()).toEqual(['Shell test'])
})

it('is not replaced by a file that is dropped where the page has no use for it', async () => {
  // `dispatchEvent` returns false when a listener has cancelled the event. Two times false
  // therefore means that dragover and drop were both kept from the browser's own handling, which
  // would open the file. The function is kept as text because it runs in the page.
  const drop = `(target) => {
    const dataTransfer = new DataTransfer()
    dataTransfer.items.add(new File(['text'], 'notes.txt'))
    return ['dragover', 'drop'].map((type) => target.dispatchEvent(new DragEvent(type, { dataTransfer, bubbles: true, cancelable: true })))
  }`
  expect(await inPage(`(${drop})(document.documentElement)`)).toEqual([false, false])
})

it('leaves every key to the page first, and opens no browser window for those it does not want', async () => {
  await inPage(`{ globalThis.keys = []; onkeydown = ({ key, ctrlKey }) => ctrlKey && key !== 'Control' && keys.push(key); 0 }`)
  const opened = vi.fn()
  // Counts the windows every 20 ms, because one that opened and closed again would escape a single
  // look at the end.
  const watch = setInterval(() => opened(windowTitles().length), 20)
  pressKeys('ctrl+n', 'ctrl+t', 'ctrl+h', 'ctrl+p')
  await soon(async () => expect(await inPage('keys')).toEqual(['n', 't', 'h', 'p']))
  // Leaves half a second for a window that is slow to appear, after the page has had its keys.
  await new Promise((resolve) => setTimeout(resolve, 500))
  clearInterval(watch)
  expect(new Set(opened.mock.calls.flat())).toEqual(new Set([1]))
})

it('says when a page cannot be loaded, and ends a load that is overtaken as the later one ends', async () => {
  const missing = schemes.pageAddress('test://page/missing.html')
  await expect(window.page.load(missing)).rejects.toThrow('could not be loaded')
  expect(window.page.isLoading).toBe(false)
  // The same missing address that failed above does not reject here, because later loads overtake
  // it. All three promises have to resolve, and the page ends at the address asked for last.
  await Promise.all([window.page.load(missing), window.page.load(address), window.page.load(address)])
  expect(await inPage('location.href')).toBe(address)
})

it('reaches a socket on this machine, also after another window has come and gone', async () => {
  const other = new AppWindow(options)
  await other.page.load(address)
  other.destroy()
  await soon(() => expect(windowTitles()).toEqual(['Shell test']))
  // Port 0 lets the system pick a free one, which is read back once the server listens.
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1' })
  server.on('connection', (socket) => socket.send('hello'))
  await once(server, 'listening')
  const { port } = server.address() as { port: number }
  // A failed connection resolves with 'refused', so the comparison below fails at once where the
  // test would otherwise wait for a greeting.
  const greeting = await inPage(
    `new Promise((resolve) => { const socket = new WebSocket('ws://localhost:${port}'); socket.onmessage = ({ data }) => resolve(data); socket.onerror = () => resolve('refused') })`
  )
  server.close()
  expect(greeting).toBe('hello')
})

it('keeps the page of a closed window alive, with its timers on time, and draws nothing of it', async () => {
  // This listener stays on the shared window, so closing it from the desktop only hides it, until
  // a later test replaces the window.
  window.on('close', (event) => {
    event.preventDefault()
    window.hide()
  })
  // A step back in the page's own history once looked like a way out.
  await inPage(`new Promise((resolve) => { location.hash = 'one'; onpopstate = () => resolve(0); history.back() })`)
  await inPage(`{ globalThis.ticks = 0; setInterval(() => ticks++, 100); 0 }`)
  closeWindow('Shell test')
  await soon(() => expect(windowTitles()).toEqual([]))
  // The browser lets the timers of a page that it holds back go off once a second, which would not make it in this time.
  await inPage('{ ticks = 0 }')
  // More than 20 ticks of 100 ms take a little over two seconds. At one tick a second they would
  // need 21 seconds, and the limit is ten.
  await vi.waitFor(async () => expect(await inPage('ticks')).toBeGreaterThan(20), 10_000)
  expect(await inPage('document.visibilityState')).toBe('hidden')
  window.show()
  window.focus()
  await soon(() => expect(windowTitles()).toEqual(['Shell test']))
  await soon(async () => expect(await inPage('[document.visibilityState, document.hasFocus()].join()')).toBe('visible,true'))
})

it('brings a window back as it was maximised, and then to its former size and place', async () => {
  // `join` puts commas between the parts, the form wmctrl expects:
  // 'add,maximized_vert,maximized_horz'.
  const maximise = (change: 'add' | 'remove', ...ways: string[]) =>
    execFileSync('wmctrl', ['-r', 'Shell test', '-b', [change, ...ways].join()])
  const former = await window.getBounds()
  // Once maximised in both directions, once in height alone, since a window may be brought back
  // correctly from the one and not from the other.
  for (const ways of [['maximized_vert', 'maximized_horz'], ['maximized_vert']]) {
    maximise('add', ...ways)
    // The window manager resizes with a delay. Read too early, the bounds would still be the
    // former ones.
    await soon(async () => expect(await window.getBounds()).not.toEqual(former))
    const maximised = await window.getBounds()
    window.hide()
    await soon(() => expect(windowTitles()).toEqual([]))
    window.show()
    await soon(() => expect(windowTitles()).toEqual(['Shell test']))
    await soon(async () => expect(await window.getBounds()).toEqual(maximised))
    maximise('remove', ...ways)
    // The former size has to survive being hidden and shown while maximised, and not be
    // overwritten by the larger one.
    await soon(async () => expect(await window.getBounds()).toEqual(former))
  }
})

it('brings a window to the user from another workspace', async () => {
  // Changes come one after the other: with this one, no earlier call for focus is left that would bring it along.
  window.setBounds({ width: 700 })
  await soon(async () => expect(await window.getBounds()).toMatchObject({ width: 700 }))
  // Workspaces count from 0, so this goes to the second one and leaves the window behind.
  execFileSync('wmctrl', ['-s', '1'])
  await soon(() => expect(window.isFocused).toBe(false))
  window.focus()
  // Returns to the first workspace even when the check fails; otherwise the tests after this one
  // would run on the wrong one.
  await soon(() => expect(window.isFocused).toBe(true)).finally(() => execFileSync('wmctrl', ['-s', '0']))
  // Losing the keyboard here shows that the window had come to the second workspace. Had the
  // desktop gone back to the window instead, the step to the first workspace would have changed
  // nothing.
  await soon(() => expect(window.isFocused).toBe(false))
  window.focus()
  await soon(() => expect(window.isFocused).toBe(true))
})

it('gives the keyboard back to a page whose minimised window the user brings up', async () => {
  for (let times = 0; times < 5; times++) {
    execFileSync('xdotool', ['search', '--name', 'Shell test', 'windowminimize'])
    // Waits until the window is really minimised, since the check for focus below would otherwise
    // pass on the state from before.
    await soon(() => expect([window.isOutOfSight, window.isFocused]).toEqual([true, false]))
    execFileSync('wmctrl', ['-a', 'Shell test'])
    await soon(() => expect(window.isFocused).toBe(true))
  }
})

it('knows whether another window lies over one, wherever the keyboard is', async () => {
  // The window now covers 100 to 700 across and 100 to 500 down, which the positions of the other
  // program below are chosen against.
  window.setBounds({ x: 100, y: 100, width: 600, height: 400 })
  const other = spawn('xev', ['-name', 'Other program', '-event', 'button'], { stdio: 'ignore' })
  onTestFinished(() => void other.kill())
  const wmctrl = (...how: string[]) => void execFileSync('wmctrl', ['-r', 'Other program', ...how])
  const isSeen = (expected: boolean) => soon(async () => expect(await window.isUncovered()).toBe(expected))
  // Covers 400 to 700 across and 200 to 500 down, a corner of the window. Repeated because wmctrl
  // fails until the other program has a window.
  await soon(() => wmctrl('-e', '0,400,200,300,300'))
  await isSeen(false)
  // Begins at 710, ten pixels to the right of the window's edge, so nothing overlaps.
  wmctrl('-e', '0,710,100,300,300')
  await isSeen(true)
  expect(window.isFocused).toBe(false)
  wmctrl('-b', 'add,fullscreen')
  await isSeen(false)
  // A full-screen window on another workspace hides nothing here, although its position still
  // overlaps.
  wmctrl('-t', '1')
  await isSeen(true)
  wmctrl('-t', '0')
  await isSeen(false)
  execFileSync('xdotool', ['search', '--name', 'Other program', 'windowminimize'])
  await isSeen(true)
  // Nothing lies over the window now, but the user is on another workspace and cannot see it, so
  // it does not count as uncovered.
  execFileSync('wmctrl', ['-s', '1'])
  await isSeen(false)
  execFileSync('wmctrl', ['-s', '0'])
  await isSeen(true)
})

it('opens a window out of sight, and none that was closed meanwhile', async () => {
  // In a process of its own, since looking at the windows would hold up the shell.
  const watch = spawn('sh', ['-c', 'while wmctrl -l; do sleep 0.005; done'])
  let seen = ''
  watch.stdout.on('data', (titles: Buffer) => (seen += titles.toString()))
  // Makes sure the watch is running before the windows are created, or a brief appearance could go
  // unnoticed.
  await soon(() => expect(seen).toContain('Shell test'))
  const hidden = new AppWindow({ ...options, title: 'Hidden' })
  hidden.hide()
  const closed = new AppWindow({ ...options, title: 'Closed' })
  // Turns the failure into text straight away. The window is destroyed before anything awaits this
  // promise, and its rejection would otherwise be unhandled.
  const closing = closed.page.load(address).then(() => 'loaded', String)
  closed.destroy()
  await hidden.page.load(address)
  expect(await closing).toContain('closed')
  await new Promise((resolve) => setTimeout(resolve, 300))
  watch.kill()
  expect(seen).not.toContain('Hidden')
  // Set while the window is out of sight; the size has to hold once it is shown.
  hidden.setBounds({ width: 500, height: 300 })
  hidden.show()
  await soon(() => expect(windowTitles().sort()).toEqual(['Shell test', 'Shell test']))
  expect(await hidden.getBounds()).toMatchObject({ width: 500, height: 300 })
  hidden.destroy()
  await soon(() => expect(windowTitles()).toEqual(['Shell test']))
})

it('never calls a window by its address, however long its page takes to have a title', async () => {
  const requests: string[] = []
  // The page is answered, its script is not. A plain script stops the parser, so the title behind
  // it is not reached while the window is open.
  schemes.handle('slow', async ({ url }) => {
    requests.push(url)
    return url.endsWith('.js')
      ? await new Promise<never>(() => {})
      : new Response('<script src="script.js"></script><title>Late</title>', { headers: { 'content-type': 'text/html' } })
  })
  const slow = new AppWindow({ ...options, title: 'Slow' })
  onTestFinished(() => slow.destroy())
  // This load cannot finish while the script is withheld, so it is not awaited, and its failure
  // when the window is destroyed is swallowed.
  slow.page.load(schemes.pageAddress('slow://page/index.html')).catch(() => {})
  await soon(() => expect(requests).toContainEqual(expect.stringMatching(/js$/)))
  // The browser takes a moment to name the window anew.
  await new Promise((resolve) => setTimeout(resolve, 500))
  await soon(() => expect(windowTitles()).toContain('Slow'))
})

const newFloating = () =>
  new FloatingWindow({ title: 'Floating', bounds: { x: 700, y: 500, width: 200, height: 100 }, bridge: options.bridge! })
const newDialog = () => new AppWindow({ ...options, title: 'Dialog', isDialog: true })

/** Begins to open a window out of sight, and answers when the browser is about to do so. */
async function openUnseen<T extends AppWindow | FloatingWindow>(create: () => T): Promise<{ unseen: T; loaded: Promise<void> }> {
  const unhurried = join(app.getPath('userData'), 'unhurried')
  // The wrapper waits a second before it becomes the browser. Its command line already carries the
  // browser's arguments, so the start can be recognised while the browser itself is yet to run.
  writeFileSync(unhurried, `#!/bin/sh\nsleep 1\nexec ${findBrowserProgram()} "$@"\n`, { mode: 0o755 })
  vi.stubEnv('KIROA_BROWSER', unhurried)
  onTestFinished(() => void vi.unstubAllEnvs())
  const unseen = create()
  onTestFinished(() => unseen.destroy())
  const loaded = unseen.page.load(address.replace('index', 'floating'))
  // Matches during the wrapper's second of sleep, which leaves the caller time to hold up the
  // shell or other processes before the window exists.
  await soon(() =>
    expect(descendants(process.pid).some(({ command }) => command.includes(`--app=`) && command.includes(HELPER_MARK))).toBe(true)
  )
  return { unseen, loaded }
}

/** Holds up this process, and so the shell, until a command finds the mark of the new window, and a while longer. */
function stall(listWindows: string): void {
  // `execFileSync` blocks the event loop, so this process handles no browser event meanwhile. The
  // extra half second gives the new window a chance to take the keyboard. If the mark does not
  // turn up in time, the timeout throws.
  execFileSync('sh', ['-c', `until ${listWindows} | grep -q ${HELPER_MARK}; do sleep 0.05; done; sleep 0.5`], { timeout: PATIENCE_MS })
}

/**
 * Goes by the start of the command line. With no such process, reading `pid` of undefined throws
 * and the test fails.
 */
const pidOf = (program: string): number => descendants(process.pid).find(({ command }) => command.startsWith(program))!.pid

it.each<[kind: string, create: () => AppWindow | FloatingWindow]>([
  ['a floating window', newFloating],
  ['a dialog', newDialog]
])('leaves the keyboard where it is while %s opens, however busy the shell is', async (_kind, create) => {
  window.focus()
  await soon(() => expect(window.isFocused).toBe(true))
  const focus = (): string => execFileSync('xdotool', ['getwindowfocus'], { encoding: 'utf8' })
  const before = focus()
  const { loaded } = await openUnseen(create)
  stall('xwininfo -root -tree')
  // Compared twice: here, after the shell could do nothing about the new window for a while, and
  // again once its page has loaded.
  expect([focus(), windowTitles()]).toEqual([before, ['Shell test']])
  await loaded
  expect([focus(), windowTitles()]).toEqual([before, ['Shell test']])
})

it.each([
  ['comes late to it', 'xwininfo -root -tree', 'openbox'],
  ['is slow to let go of it', 'wmctrl -lx', 'kiroa-window-lookout']
])('shows a floating window that feels the pointer where a busy window manager %s', async (_trouble, listWindows, busyFirst) => {
  const { unseen: floating, loaded } = await openUnseen(newFloating)
  const [manager, lookout] = [pidOf('openbox'), pidOf('kiroa-window-lookout')]
  // Freezes the window manager or the lookout first, depending on the case, so that the other one
  // meets the new window alone.
  process.kill(pidOf(busyFirst), 'SIGSTOP')
  stall(listWindows)
  // From here the manager is stopped and the lookout runs in both cases. Neither signal changes a
  // process that is in that state already.
  process.kill(manager, 'SIGSTOP')
  process.kill(lookout, 'SIGCONT')
  // A process of its own wakes the manager after three seconds. Its exit is awaited with the load,
  // so the window is shown with the manager running again.
  const isFree = once(spawn('sh', ['-c', `sleep 3; kill -CONT ${manager}`]), 'exit')
  await Promise.all([loaded, isFree])
  floating.showInactive()
  await soon(async () => {
    // Both points lie inside the window, which spans 700 to 900 by 500 to 600. Two different ones
    // make sure that the pointer moves in each attempt, as hovering is noticed by movement.
    for (const x of [800, 801]) execFileSync('xdotool', ['mousemove', String(x), '550'])
    expect(await runIn(floating, `document.querySelector('body:hover') !== null`)).toBe(true)
  })
})

it.each<[way: string, act: () => void, button: number]>([
  ['Enter', () => pressKeys('Return'), 1],
  ['the arrows', () => pressKeys('Right', 'Return'), 2],
  ['Escape', () => pressKeys('Escape'), 0],
  ['the close button', () => closeWindow(app.name), 0]
])('asks in a message box, which %s can answer', async (_way, act, button) => {
  let chosen: number | undefined
  // The expected numbers are positions in `buttons`: Enter takes the default, 1; the right arrow
  // moves on to 2; Escape and the close button give the cancel button, 0.
  const box = { type: 'warning', message: 'Go on?', buttons: ['Cancel', 'Yes', 'Always'], defaultButton: 1, cancelButton: 0 } as const
  const closed = showMessageBox(box, window).then((index) => (chosen = index))
  await soon(() => expect(windowTitles()).toContain(app.name))
  // The keyboard comes to a new window a moment after it is there.
  const answered = (): void => {
    // Acts again only while there is no answer, so that no further key reaches the window beneath.
    // The comparison is with undefined because 0 is a valid answer.
    if (chosen === undefined) act()
    expect(chosen).toBeDefined()
  }
  await vi.waitFor(answered, { timeout: PATIENCE_MS, interval: 500 })
  expect(await closed).toBe(button)
  await soon(() => expect(windowTitles()).toEqual(['Shell test']))
})

it('says when a page or the whole browser is gone, and opens the window again', async () => {
  // The first mark finds the processes that draw pages, the second the browser as a whole, which
  // is driven through that pipe.
  for (const mark of ['--type=renderer', '--remote-debugging-pipe']) {
    // Listens before the kill, so the event cannot slip by. The load that follows has to bring the
    // window back.
    const gone = new Promise<void>((resolve) => window.page.once('process-gone', resolve))
    for (const { pid, command } of descendants(process.pid)) if (command.includes(mark)) process.kill(pid, 'SIGKILL')
    await gone
    await window.page.load(address)
    expect(await inPage('1 + 1')).toBe(2)
  }
})

it('opens two windows that are asked for at once while the browser is slow to start', async () => {
  const slowFirst = join(app.getPath('userData'), 'slow-first')
  // Delays a start by two seconds when its first argument ends in 'pipe', as
  // `--remote-debugging-pipe` does. Other starts pass through at once, so both windows are asked
  // for before the browser is ready.
  const script = `#!/bin/sh\ncase "$1" in *pipe) sleep 2 ;; esac\nexec ${findBrowserProgram()} "$@"\n`
  writeFileSync(slowFirst, script, { mode: 0o755 })
  vi.stubEnv('KIROA_BROWSER', slowFirst)
  onTestFinished(() => void vi.unstubAllEnvs())
  // With its last window the browser ends, so the next one starts through the slow wrapper.
  window.destroy()
  window = new AppWindow(options)
  const second = new AppWindow(options)
  await Promise.all([window.page.load(address), second.page.load(address)])
  second.destroy()
  expect(await inPage('1 + 1')).toBe(2)
})

// The process of a new page is told what the one before it has answered, and is asked the rest.
it.each(['Runtime.addBinding', 'Page.enable', 'Page.setLifecycleEventsEnabled', 'Page.addScriptToEvaluateOnNewDocument'])(
  'gives a page its bridge where %s is the last that the empty page before it answers',
  async (last) => {
    const answers = new EventEmitter()
    // `once` hears what is emitted after it is called, so both promises are made before the window
    // sends anything.
    const [isReady, isReplaced] = [once(answers, last), once(answers, 'Page.navigate')]
    let isTooLate = false
    const { send } = DevtoolsConnection.prototype
    const sending = vi.spyOn(DevtoolsConnection.prototype, 'send').mockImplementation(async function (
      this: DevtoolsConnection,
      method,
      ...rest
    ) {
      // Once the chosen command has been sent, later Page and Runtime commands wait until the
      // navigation is answered. The flag is set after this check, so the chosen command itself is
      // not held.
      if (isTooLate && /^(Page|Runtime)\.(?!navigate)/.test(method)) await isReplaced
      isTooLate ||= method === last
      const answer = await send.call(this, method, ...rest)
      answers.emit(method)
      return answer
    })
    const answer = schemes.answer.bind(schemes)
    const answering = vi.spyOn(schemes, 'answer').mockImplementation(async (url, ...rest) => {
      // The counterpart: the new page is not served until the empty one has answered the chosen
      // command. Together they place the change of pages exactly behind it.
      if (url === address) await isReady
      return await answer(url, ...rest)
    })
    const other = new AppWindow(options)
    onTestFinished(() => {
      for (const spy of [sending, answering]) spy.mockRestore()
      other.destroy()
    })
    await other.page.load(address)
    const hear = vi.fn()
    // Not awaited directly, so a page left without its bridge fails the check below and does not
    // hang the test.
    void runIn(other, '1 + 1').then(hear)
    await soon(() => expect(hear).toHaveBeenCalledWith(2))
  }
)

it.each(['index.html', 'script.js'])('loads a page although Escape was pressed while its %s was coming', async (file) => {
  const answer = schemes.answer.bind(schemes)
  // The first request raises this to 1 and is held while Escape is pressed every 100 ms. The
  // request after the stopped load makes it 2, which ends the loop, and both are then answered.
  let requests = 0
  const answering = vi.spyOn(schemes, 'answer').mockImplementation(async (url, ...rest) => {
    // The window may get the keyboard only now. Once the load is stopped, the file is asked for again.
    if (url.endsWith(file) && requests++ === 0)
      while (requests === 1) {
        pressKeys('Escape')
        await new Promise((resolve) => setTimeout(resolve, 100))
      }
    return await answer(url, ...rest)
  })
  const other = new AppWindow(options)
  onTestFinished(() => {
    answering.mockRestore()
    other.destroy()
  })
  await other.page.load(address)
  expect(await runIn(other, '1 + 1')).toBe(2)
})

it('opens a window right after the last one was closed, with which the browser ends', async () => {
  // There is no wait between the two steps, so the new window is asked for while the old browser
  // may still be ending.
  window.destroy()
  window = new AppWindow(options)
  await window.page.load(address)
  expect(await inPage('1 + 1')).toBe(2)
})

it('leaves no browser behind for a window that was on its way when the app ended', async () => {
  const slow = join(app.getPath('userData'), 'slow')
  writeFileSync(slow, `#!/bin/sh\nsleep 2\nexec ${findBrowserProgram()} "$@"\n`, { mode: 0o755 })
  vi.stubEnv('KIROA_BROWSER', slow)
  const starts = () => descendants(process.pid).filter(({ command }) => command.includes('--app='))
  const loaded = new AppWindow(options).page.load(address).then(() => 'loaded', String)
  // Waits until the wrapper for the window is running, so that the release falls into its two
  // seconds of sleep.
  await soon(() => expect(starts().some(({ command }) => command.includes(slow))).toBe(true))
  await app.release()
  await soon(() => expect(starts()).toEqual([]))
  // The load has to fail with a reason and not stay open, although its browser never got to run.
  expect(await loaded).toContain('ending')
})

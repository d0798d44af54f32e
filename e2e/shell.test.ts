import { execFileSync } from 'node:child_process'
import { once } from 'node:events'
import { copyFileSync, mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { WebSocketServer } from 'ws'
import { app } from '#native/shell/app.ts'
import { AppWindow } from '#native/shell/app-window.ts'
import { pageChannels } from '#native/shell/page-channels.ts'
import { schemes } from '#native/shell/schemes.ts'

/** The desktop shell by itself: a real browser window whose page is a few lines of script. */

const address = schemes.pageAddress('test://page/index.html')
const heard: unknown[][] = []
const problems = vi.fn()
let window: AppWindow

/** Runs an expression in the page; `shell` is the page's way to the main process. */
async function inPage(expression: string): Promise<unknown> {
  const answered = new Promise<unknown>((resolve) => {
    const stop = pageChannels.on('test:done', (_source, value: unknown) => {
      stop()
      resolve(value)
    })
  })
  window.page.send('test:run', expression)
  return await answered
}

beforeAll(async () => {
  const folder = mkdtempSync(join(tmpdir(), 'kiroa-shell-'))
  for (const part of ['shell', 'bridges']) mkdirSync(join(folder, part))
  copyFileSync('dist/shell/page-runtime.js', join(folder, 'shell/page-runtime.js'))
  writeFileSync(join(folder, 'bridges/test.js'), `var bridge = { exposedAs: 'shell', default: (shell) => shell }`)
  app.setPath('userData', folder)
  app.setPath('resources', folder)
  app.on('problem', problems)
  schemes.handle('test', async (request) => {
    const script = `shell.on('test:run', async (code) => shell.send('test:done', await eval(code)))`
    const body = request.url.includes('frame')
      ? `<script>parent.postMessage(typeof shell + typeof __shellPost, '*')</script>`
      : `<title>Shell test</title><script>${script}</script>`
    return new Response(body, { headers: { 'content-type': 'text/html' } })
  })
  pageChannels.on('test:note', (_source, ...values: unknown[]) => heard.push(values))
  window = new AppWindow({
    title: 'Shell test',
    width: 600,
    height: 400,
    backgroundColors: { light: '#ffffff', dark: '#000000' },
    bridge: { name: 'test', mayUse: (channel) => channel.startsWith('test:') }
  })
  await window.page.load(address)
})

afterAll(() => app.release())

it('keeps messages in order, however large one of them is', async () => {
  heard.length = 0
  await inPage(
    `shell.send('test:note', 'before'); shell.send('test:note', new Uint8Array(16 << 20).fill(7)); shell.send('test:note', 'after', undefined, null)`
  )
  await vi.waitFor(() => expect(heard).toHaveLength(3))
  const bytes = heard[1]![0] as Uint8Array
  expect([heard[0], bytes.length, bytes[0], bytes.at(-1), heard[2]]).toEqual([['before'], 16 << 20, 7, 7, ['after', undefined, null]])
})

it('delivers an event before the answer that was sent after it', async () => {
  pageChannels.handle('test:ask', () => {
    for (const count of [1, 2, 3]) window.page.send('test:event', count)
    return 'answer'
  })
  const order = await inPage(`{
    const order = []
    const stop = shell.on('test:event', (count) => order.push(count))
    shell.invoke('test:ask').then((answer) => (stop(), [...order, answer]))
  }`)
  expect(order).toEqual([1, 2, 3, 'answer'])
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
  void inPage(`shell.invoke('other:secret')`)
  await vi.waitFor(() => expect(problems).toHaveBeenCalledWith(expect.stringContaining('other:secret')))
  expect(handler).not.toHaveBeenCalled()

  window.page.send(
    'test:run',
    `new Promise((resolve) => { onmessage = (event) => resolve(event.data); const frame = document.createElement('iframe'); frame.src = '/page/frame.html'; document.body.append(frame) })`
  )
  const fromFrame = await new Promise((resolve) => pageChannels.on('test:done', (_source, value: unknown) => resolve(value)))
  expect(fromFrame).toBe('undefinedundefined')
})

it('never leaves the app for another page', async () => {
  const refused = vi.fn()
  window.page.on('window-open', refused)
  for (const way of [`location.href = 'https://example.com/a'`, `window.open('https://example.com/b')`]) await inPage(`${way}; 0`)
  await vi.waitFor(() => expect(refused.mock.calls.flat()).toEqual(['https://example.com/a', 'https://example.com/b']))
  expect(await inPage('location.href')).toBe(address)
  expect(execFileSync('wmctrl', ['-l'], { encoding: 'utf8' }).trim().split('\n')).toHaveLength(1)
})

it('reaches a socket on this machine', async () => {
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1' })
  server.on('connection', (socket) => socket.send('hello'))
  await once(server, 'listening')
  const { port } = server.address() as { port: number }
  const greeting = await inPage(
    `new Promise((resolve) => { const socket = new WebSocket('ws://localhost:${port}'); socket.onmessage = ({ data }) => resolve(data); socket.onerror = () => resolve('refused') })`
  )
  server.close()
  expect(greeting).toBe('hello')
})

it('keeps the page of a closed window alive, with its timers on time', async () => {
  window.on('close', (event) => {
    event.preventDefault()
    window.hide()
  })
  await inPage(
    `{ globalThis.gaps = []; let last = performance.now(); setInterval(() => { const now = performance.now(); gaps.push(now - last); last = now }, 100); 0 }`
  )
  execFileSync('wmctrl', ['-c', 'Shell test'])
  await vi.waitFor(() => expect(execFileSync('wmctrl', ['-l'], { encoding: 'utf8' })).not.toContain('Shell test'))
  await new Promise((resolve) => setTimeout(resolve, 2000))
  const gaps = (await inPage('gaps')) as number[]
  expect(gaps.length).toBeGreaterThan(15)
  expect(Math.max(...gaps)).toBeLessThan(400)
  window.show()
  await vi.waitFor(() => expect(execFileSync('wmctrl', ['-l'], { encoding: 'utf8' })).toContain('Shell test'))
})

it('says when a page or the whole browser is gone, and opens the window again', async () => {
  for (const mark of ['--type=renderer', '--remote-debugging-pipe']) {
    const gone = new Promise<void>((resolve) => window.page.once('process-gone', resolve))
    for (const { pid, command } of descendants(process.pid)) if (command.includes(mark)) process.kill(pid, 'SIGKILL')
    await gone
    await window.page.load(address)
    expect(await inPage('1 + 1')).toBe(2)
  }
})

function descendants(ancestor: number): { pid: number; command: string }[] {
  const table = execFileSync('ps', ['-eo', 'pid=,ppid=,args='], { encoding: 'utf8' }).trim().split('\n')
  const processes = table
    .map((line) => /(\d+) +(\d+) (.*)/.exec(line)!)
    .map(([, pid, parent, command]) => ({ pid: Number(pid), parent: Number(parent), command: command! }))
  const below = (parent: number): typeof processes =>
    processes.filter((entry) => entry.parent === parent).flatMap((entry) => [entry, ...below(entry.pid)])
  return below(ancestor)
}

import { cpSync, mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { vi } from 'vitest'
import { app } from '#native/shell/app.ts'
import type { AppWindow, WindowOptions } from '#native/shell/app-window.ts'
import { pageChannels } from '#native/shell/page-channels.ts'
import { schemes } from '#native/shell/schemes.ts'
import { PATIENCE_MS } from './patience.ts'

// The desktop shell by itself, in the test's own process: real browser windows whose page is a few lines of script.

export const address = schemes.pageAddress('test://page/index.html')
export const options: WindowOptions = {
  title: 'Shell test',
  width: 600,
  height: 400,
  backgroundColors: { light: '#ffffff', dark: '#000000' },
  bridge: { name: 'test', mayUse: (channel) => channel.startsWith('test:') }
}

/** As soon as a slow machine gets there. */
export const soon = <T>(check: () => T | Promise<T>): Promise<T> => vi.waitFor(check, PATIENCE_MS)

/** Gives the shell a folder of its own, and the page. */
export function prepareShell(): void {
  const folder = mkdtempSync(join(tmpdir(), 'kiroa-shell-'))
  mkdirSync(join(folder, 'bridges'))
  cpSync('dist/shell', join(folder, 'shell'), { recursive: true })
  cpSync('dist/pages/icon.svg', join(folder, 'pages/icon.svg'))
  writeFileSync(join(folder, 'bridges/test.js'), `var bridge = { exposedAs: 'shell', default: (shell) => shell }`)
  app.setPath('userData', folder)
  app.setPath('resources', folder)
  schemes.handle('test', async (request) => {
    if (request.url.includes('missing')) return new Response(null, { status: 404 })
    if (request.url.endsWith('.js')) return new Response(`shell.on('test:run', async (code) => shell.send('test:done', await eval(code)))`)
    const body = request.url.includes('frame')
      ? `<script>parent.postMessage(typeof shell + typeof __shellPost, '*')</script>`
      : `<html ${request.url.includes('floating') ? 'data-floating' : ''}><title>Shell test</title><body data-solid><script src="script.js"></script>`
    return new Response(body, { headers: { 'content-type': 'text/html' } })
  })
}

/** Runs an expression in a window's page; `shell` is the page's way to the main process. */
export async function runIn(window: Pick<AppWindow, 'page'>, expression: string): Promise<unknown> {
  const answered = new Promise<unknown>((resolve) => {
    const stop = pageChannels.on('test:done', (_source, value: unknown) => {
      stop()
      resolve(value)
    })
  })
  window.page.send('test:run', expression)
  return await answered
}

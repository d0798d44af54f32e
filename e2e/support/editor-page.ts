import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Browser, type Locator, type Page } from 'playwright-core'
import { build } from 'vite'
import { applyUpdate, Doc, encodeStateAsUpdate } from 'yjs'
import { findBrowserProgram } from '#native/shell/browser-program.ts'
import {
  noteContentFromMarkdown,
  noteContentToMarkdown,
  readNoteContent,
  writeNoteContent,
  type NoteContent
} from '#packages/editor/schema/index.ts'
import type { TryOutSettings } from '#packages/editor/try-out/controls.ts'
import { PATIENCE_MS } from './patience.ts'

const ORIGIN = 'https://editor.test'
const NOTE = 'test'

/** The editor's try-out page, freshly built, in the browser that shows the app. */
export class EditorBrowser {
  readonly #browser: Browser
  readonly #folder: string

  private constructor(browser: Browser, folder: string) {
    this.#browser = browser
    this.#folder = folder
  }

  static async start(): Promise<EditorBrowser> {
    const folder = mkdtempSync(join(tmpdir(), 'kiroa-editor-'))
    // Test runs set another value, with which the libraries would build their slow variants into the page.
    const { NODE_ENV = '' } = process.env
    process.env.NODE_ENV = 'production'
    await build({ root: 'packages/editor/try-out', logLevel: 'warn', build: { outDir: folder } })
    process.env.NODE_ENV = NODE_ENV
    return new EditorBrowser(await chromium.launch({ executablePath: findBrowserProgram() }), folder)
  }

  /** Opens a note of this Markdown or content in a page of its own, which reaches no network. */
  async open(content: string | NoteContent = '', settings: Partial<TryOutSettings> = {}): Promise<EditorPage> {
    const page = await this.#browser.newPage({ viewport: { width: 1200, height: 800 }, permissions: ['clipboard-read', 'clipboard-write'] })
    page.setDefaultTimeout(PATIENCE_MS)
    const opened = new EditorPage(page)
    await page.route('**', (route) => {
      const { origin, pathname, href } = new URL(route.request().url())
      opened.requests.push(href)
      return origin === ORIGIN ? route.fulfill({ path: join(this.#folder, pathname) }) : route.abort()
    })
    await page.goto(`${ORIGIN}/index.html?note=none`)
    if (content) await opened.write(content)
    await opened.change({ note: NOTE, ...settings })
    return opened
  }

  async close(): Promise<void> {
    await this.#browser.close()
    rmSync(this.#folder, { recursive: true })
  }
}

/** Ada's editor and, where he joins, Ben's. Whoever drives it plays the note's room. */
export class EditorPage {
  readonly page: Page
  readonly ada: Locator
  readonly ben: Locator
  readonly requests: string[] = []
  readonly errors: Error[] = []

  constructor(page: Page) {
    this.page = page
    this.ada = page.getByRole('region', { name: 'Ada' }).locator('.note-canvas-editor')
    this.ben = page.getByRole('region', { name: 'Ben' }).locator('.note-canvas-editor')
    page.on('pageerror', (error) => this.errors.push(error))
  }

  async change(settings: Partial<TryOutSettings>): Promise<void> {
    await this.page.evaluate((settings) => window.tryOut.change(settings), settings)
    await this.nextFrame()
  }

  /** Types text. `{Enter}` in it presses that key. */
  async type(keys: string): Promise<void> {
    // For 20 ms after it gains the focus, the editor takes back any move of its caret.
    await this.page.evaluate(() => new Promise((resolve) => setTimeout(resolve, 25)))
    for (const [index, piece] of keys.split(/\{([A-Z][\w+]+)\}/).entries()) {
      if (index % 2 === 0) await this.page.keyboard.type(piece)
      else await this.page.keyboard.press(piece)
      // The editor hears of a moved caret only after the key.
      if (index % 2 === 1) await this.nextFrame()
    }
  }

  /** Clicks the empty space below Ada's text, which puts her caret at its end. */
  async continueNote(): Promise<void> {
    await this.page.mouse.click(300, 790)
    await this.ada.and(this.page.locator(':focus')).waitFor()
    await this.nextFrame()
  }

  /** Pastes through the real clipboard. */
  async paste(html: string): Promise<void> {
    await this.page.evaluate(
      (html) => navigator.clipboard.write([new ClipboardItem({ 'text/html': new Blob([html], { type: 'text/html' }) })]),
      html
    )
    await this.type('{Control+v}')
  }

  /** A copy of the shared document as it is now. */
  async stored(note = NOTE): Promise<Doc> {
    const ydoc = new Doc()
    applyUpdate(ydoc, Uint8Array.from(await this.page.evaluate((note) => window.tryOut.stored(note), note)))
    return ydoc
  }

  async markdown(note = NOTE): Promise<string> {
    return noteContentToMarkdown(readNoteContent(await this.stored(note)))
  }

  /** Changes the shared document from afar. */
  async edit(change: (ydoc: Doc) => void): Promise<void> {
    const ydoc = await this.stored()
    change(ydoc)
    await this.page.evaluate(([note, update]) => window.tryOut.deliver(note, update), [
      NOTE,
      Buffer.from(encodeStateAsUpdate(ydoc)).toString('base64')
    ] as const)
  }

  async write(content: string | NoteContent): Promise<void> {
    await this.edit((ydoc) => writeNoteContent(ydoc, typeof content === 'string' ? noteContentFromMarkdown(content) : content))
  }

  async nextFrame(): Promise<void> {
    await this.page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve))))
  }
}

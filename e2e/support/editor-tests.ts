import { afterAll, afterEach, beforeAll, expect } from 'vitest'
import { EditorBrowser, type EditorPage } from './editor-page.ts'

/** Gives the tests of a file a way to open notes. A page that has thrown anything fails its test. */
export function setUpEditorTests(): EditorBrowser['open'] {
  let browser: EditorBrowser
  const opened: EditorPage[] = []

  beforeAll(async () => void (browser = await EditorBrowser.start()))
  afterAll(() => browser.close())
  afterEach(async () => {
    const notes = opened.splice(0)
    for (const { page } of notes) await page.close()
    expect(notes.flatMap(({ errors }) => errors)).toEqual([])
  })

  return async (...setUp) => {
    const note = await browser.open(...setUp)
    opened.push(note)
    return note
  }
}

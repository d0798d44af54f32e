/*
 * Checks that the records about speakers' names survive a round trip through the real settings
 * store, and what is read when a record is absent or malformed. The tests share one store in a
 * temporary directory, so the first read relies on nothing having been written before it.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { app } from '#native/shell/app.ts'
import { settings } from '../storage.ts'
import {
  getSpeakerNamesExtensionSuggestion,
  getSpeakerNamesPromptHistory,
  setSpeakerNamesExtensionSuggestion,
  setSpeakerNamesPromptHistory
} from './speaker-names-records.ts'

app.setPath('userData', mkdtempSync(join(tmpdir(), 'speaker-names-')))

it('keeps how the question for speakers’ names was answered', () => {
  expect(getSpeakerNamesPromptHistory()).toEqual({ dismissCount: 0 })
  setSpeakerNamesPromptHistory({ lastDismissedAt: 5, dismissCount: 2 })
  expect(getSpeakerNamesPromptHistory()).toEqual({ lastDismissedAt: 5, dismissCount: 2 })
  // The date has the wrong type and the count is missing. Each field is checked by itself, so the
  // date is dropped and the count falls back to 0.
  settings().set('speakerIdentification.accessibilityPrompt', { lastDismissedAt: 'today' })
  expect(getSpeakerNamesPromptHistory()).toEqual({ dismissCount: 0 })
})

it('keeps the latest suggestion, read as its owner reads it', () => {
  const suggestion = { meetingId: 'm1', browserBundleId: 'com.google.Chrome', recordedAt: 5, bannerDismissed: false }
  // Returns the same object whatever it is given, so the identity check shows that the parser's
  // result is passed on untouched.
  const parse = vi.fn(() => suggestion)
  setSpeakerNamesExtensionSuggestion(suggestion)
  expect(getSpeakerNamesExtensionSuggestion(parse)).toBe(suggestion)
  expect(parse).toHaveBeenLastCalledWith(suggestion)
  // Undefined deletes the record, and the parser is still called, with undefined.
  setSpeakerNamesExtensionSuggestion(undefined)
  getSpeakerNamesExtensionSuggestion(parse)
  expect(parse).toHaveBeenLastCalledWith(undefined)
})

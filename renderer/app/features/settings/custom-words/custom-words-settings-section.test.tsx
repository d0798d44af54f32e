/*
 * Runs the custom words section against a fake organisation endpoint whose list lives in the
 * variable stored. Reassigning stored after the page has loaded plays a colleague's change that
 * the screen does not know of yet. The tests then check both what was written and what the user
 * sees, with refusals switched on and off through refuses.
 */
import { fireEvent, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, it } from 'vitest'
import type { CustomWord } from '#packages/openapi-client/operations/index.ts'
import { SessionProvider } from '../../../base/session/session-provider.tsx'
import { answer } from '../../../base/testing/fake-desktop-bridge.ts'
import { fakeReplies, renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { validateCustomWord } from './custom-word-changes.ts'
import { CustomWordsSettingsSection } from './custom-words-settings-section.tsx'

const ACME = { word: 'Acme', description: 'A customer', created_user_id: 'ben' }
const GLOBEX = { word: 'Globex', description: null, created_user_id: 'ben' }
const DUPLICATE = 'That word or phrase is already on the list.'

let stored: CustomWord[]
let refuses: 'reading' | 'saving' | undefined
beforeEach(() => {
  stored = [ACME]
  refuses = undefined
})

function open(role = 'ADMIN') {
  fakeReplies({
    '/organization/acme': (body?: { custom_words: CustomWord[] }) => {
      // A request with a body is a save and one without is a read, so either kind can be refused
      // on its own.
      if (refuses === (body ? 'saving' : 'reading')) return answer(403, {})
      if (body) stored = body.custom_words
      return answer(200, { organization_profile: { custom_words: stored } })
    }
  })
  // The signed-in user is ann while the prepared words belong to ben, which makes it visible whose
  // id an entry carries.
  renderSignedIn(
    <SessionProvider session={{ user: { id: 'ann', user_organization: { roles: [role] } }, organization_id: 'acme' }}>
      <CustomWordsSettingsSection />
    </SessionProvider>
  )
}
const field = () => screen.findByRole<HTMLInputElement>('textbox', { name: 'Word or phrase' })
const problem = async () => (await screen.findByRole('alert')).textContent
async function press(name: string) {
  // The buttons are disabled while a save runs, so a click made too early would do nothing.
  await waitFor(() => expect(screen.getByRole<HTMLButtonElement>('button', { name }).disabled).toBe(false))
  await userEvent.click(screen.getByRole('button', { name }))
}

// ACME passes at position 0 because an entry is not compared with itself. The last case passes
// because normalising joins the e and its combining mark into one letter; the mark alone is not a
// letter to the pattern.
it.each([
  ['  ', undefined, 'Enter a word or phrase.'],
  ['B2B', undefined, 'Use letters and spaces only.'],
  ['follow-up', undefined, 'Use letters and spaces only.'],
  [' acme ', undefined, DUPLICATE],
  ['ACME', 0, undefined],
  ['Zoe\u0308 東京', undefined, undefined]
])('judges %j at the position %j', (word, position, message) => {
  expect(validateCustomWord(word, [ACME], position)).toBe(message)
})

it('adds, edits and deletes without undoing what a colleague did meanwhile', async () => {
  open()
  const input = await field()
  stored = [GLOBEX, ACME]
  await userEvent.type(input, ' Zoe\u0308 ')
  fireEvent.keyDown(input, { key: 'Enter', isComposing: true })
  expect(input.value).not.toBe('')
  await userEvent.keyboard('{Enter}')
  await screen.findByRole('button', { name: 'Edit Globex' })
  const zoe = { word: 'Zo\u00eb', description: null, created_user_id: 'ann' }
  // The new word was appended to the colleague's list, not to the one on the screen, which held
  // just Acme.
  expect(stored).toEqual([GLOBEX, ACME, zoe])

  await press('Edit Acme')
  expect(screen.queryByRole('button', { name: 'Edit Acme' })).toBeNull()
  // Globex goes, so Acme moves from place 1 to 0 while it is being edited; a remembered index
  // would now hit the wrong entry.
  stored = [ACME, zoe]
  await userEvent.keyboard(' Corp{Enter}')
  await waitFor(() => expect(stored).toEqual([{ ...ACME, word: 'Acme Corp' }, zoe]))
  await press('Delete Acme Corp')
  await waitFor(() => expect(stored).toEqual([zoe]))
})

it('does not add a word that a colleague has just added, and shows theirs', async () => {
  open()
  const input = await field()
  stored = [ACME, GLOBEX]
  await userEvent.type(input, 'globex{Enter}')
  // The screen's list still lacks Globex, so the first check lets the word through and the refusal
  // comes from the run on the stored list.
  expect(await problem()).toBe(DUPLICATE)
  await screen.findByRole('button', { name: 'Edit Globex' })
  expect([input.value, stored]).toEqual(['globex', [ACME, GLOBEX]])
})

it('keeps the draft of a word that was deleted meanwhile, and adds it at the next try', async () => {
  open()
  await press('Edit Acme')
  stored = []
  await userEvent.keyboard(' Corp{Enter}')
  expect(await problem()).toMatch(/^That change could not be saved/)
  expect(stored).toEqual([])
  await waitFor(async () => expect((await field()).readOnly).toBe(false))
  await userEvent.keyboard('{Enter}')
  await waitFor(() => expect(stored).toMatchObject([{ word: 'Acme Corp' }]))
})

it('takes back what could not be saved, and still edits the same word', async () => {
  refuses = 'saving'
  open()
  await press('Delete Acme')
  expect(await problem()).toBe('That word could not be deleted. Try again.')
  await press('Edit Acme')
  await userEvent.keyboard(' Corp{Enter}')
  await screen.findByText(/^That change could not be saved/)
  refuses = undefined
  await waitFor(async () => expect((await field()).readOnly).toBe(false))
  await userEvent.keyboard('{Enter}')
  // The kept description proves that the entry was edited: an added one would have null there and
  // ann as its author.
  await waitFor(() => expect(stored).toEqual([{ ...ACME, word: 'Acme Corp' }]))
})

it('lets a member only read, after a second try', async () => {
  refuses = 'reading'
  open('MEMBER')
  expect(await problem()).toBe('Custom words could not be loaded.')
  refuses = undefined
  await press('Retry')
  expect((await screen.findByRole('list', { name: 'Custom words' })).textContent).toBe('Acme')
  expect(screen.queryByRole('textbox')).toBeNull()
})

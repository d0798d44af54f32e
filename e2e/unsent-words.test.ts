/*
 * Checks that words typed but not sent outlive what happens around them: a failed request, a
 * change of page, a reload, a new chat, the end of a recording. One signed-in app serves the
 * tests, which run in order on the same page, so what one leaves behind is there for the next. The
 * field is read by polling, as it may get its words back only after it appears.
 */
import { expect, it } from 'vitest'
import { openHomePage } from './support/open-home-page.ts'
import { openMeeting, planMeeting } from './support/planned-meeting.ts'
import { recordSoundOnly } from './support/record-sound-only.ts'
import { startSignedInApp } from './support/signed-in-app.ts'

const { backend, page } = await startSignedInApp()

const button = (name: string | RegExp) => page.getByTestId('dock-shell').getByRole('button', { name, exact: true })
const composer = () => page.getByRole('textbox', { name: 'Ask Kiroa', exact: true })
const written = () => composer().inputValue()

async function visitSettings(): Promise<void> {
  // A new hash changes the page without loading it anew, so this tests leaving the chat, while the
  // reloads below test a restart.
  await page.evaluate(() => void (location.hash = '/settings/general'))
  await page.getByRole('heading', { name: 'General' }).first().waitFor()
}

it('a question that could not be sent is in its field again, and Retry sends it', async () => {
  // The 500 holds until misbehave() is called without a plan.
  backend.requestTrouble.misbehave({ '/v1/chat': { status: 500 } })
  await composer().click()
  await page.keyboard.type('Show the deals.\n')
  await button('Retry').waitFor()
  await visitSettings()
  await openHomePage(page)
  await expect.poll(written).toBe('Show the deals.')
  backend.requestTrouble.misbehave()
  await button('Retry').click()
  await page.locator('[data-role=assistant]').getByText('Tidewell: two warehouses').waitFor()
  await expect.poll(written).toBe('')
})

it('half a question is there after a restart, in the chat in which it was written', async () => {
  await composer().click()
  await page.keyboard.type('And who is')
  await page.reload()
  await expect.poll(written).toBe('And who is')
  await composer().click()
  // The answer from the test above shows that the draft is in the right chat.
  await page.locator('[data-role=assistant]').getByText('Tidewell: two warehouses').waitFor()
  await composer().fill('')
})

it('a new chat begins empty, and offers what was written to the one before', async () => {
  await button('New chat').click()
  // Nothing clicks into the field: the keys reach it only if New chat has put the focus there.
  await page.keyboard.type('Which deals')
  await button('New chat').click()
  await expect.poll(written).toBe('')
  await button('Go on writing “Which deals”').click()
  await expect.poll(written).toBe('Which deals')
  await composer().fill('')
})

it('a quick question that is dismissed stays, also when the recording ends and the chat under it changes', async () => {
  await openMeeting(page, planMeeting(backend, 'Kestrel: prices'))
  await button('Start recording').click()
  await recordSoundOnly(page)
  await page.getByPlaceholder('Ask me about this meeting').waitFor()
  backend.requestTrouble.misbehave({ '/qa': { status: 500 } })
  await composer().click()
  await page.keyboard.type('What did I miss?\n')
  await button('Dismiss').click()
  await expect.poll(written).toBe('What did I miss?')
  backend.requestTrouble.misbehave()
  await page.keyboard.press('Escape')
  await button('Stop').first().click()
  // Until the meeting's chat is gone the field could still be its own, and the check below would
  // prove nothing.
  await page.getByPlaceholder('Ask me about this meeting').waitFor({ state: 'detached' })
  await expect.poll(written).toBe('What did I miss?')
})

it('an answer to a question of the assistant is there after a look at another chat', async () => {
  await openHomePage(page)
  await composer().click()
  await page.keyboard.type('Move the Tidewell deal.\n')
  await page.getByPlaceholder('Or type your own...').fill('The last one')
  await page.getByRole('button', { name: 'New chat', exact: true }).first().click()
  await composer().waitFor()
  // The answer was typed but never sent, so after the reload it has to come from what was kept.
  await page.reload()
  await composer().click()
  await page
    .getByRole('region', { name: 'Chat navigation' })
    .getByRole('button', { name: /^Open chat/ })
    .first()
    .click()
  await expect.poll(() => page.getByPlaceholder('Or type your own...').inputValue()).toBe('The last one')
})

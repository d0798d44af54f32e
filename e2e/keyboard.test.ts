/*
 * Works through a signed-in app by keyboard and checks where the focus lands and what the live
 * region says. The tests share one page: the first closes the chat that it opened, and the others
 * begin by opening the home page. Most keys go through Playwright, while the last test sends its
 * keys and the pointer through the desktop helpers.
 */
import { expect, it } from 'vitest'
import { pressKeys, useMouse } from './support/desktop.ts'
import { openHomePage } from './support/open-home-page.ts'
import { startSignedInApp } from './support/signed-in-app.ts'

const { page } = await startSignedInApp()

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).first()
/**
 * Waits for an element that has both the role and the focus. The name may be a part of the full
 * one, so `Tell Ask Kiroa` is enough for the longer label.
 */
const hasFocus = (name: string, role: 'button' | 'heading' | 'textbox') =>
  page.getByRole(role, { name }).and(page.locator(':focus')).first().waitFor()
/** What a screen reader gets to say. */
const isAnnounced = (text: string | RegExp) => page.locator('[aria-live=polite] > p').getByText(text).waitFor({ state: 'attached' })

it('tells that a change waits for a yes, and loses no word of whoever types on', async () => {
  await page.keyboard.press('Control+.')
  await page.keyboard.type('Move the Tidewell deal to Closed lost.\n')
  await isAnnounced('Action required: Update Opportunities')
  // No click comes before this. The whole sentence has to be in the box, from its first letter,
  // although the request for approval has just appeared.
  await page.keyboard.type('Make it Proposal')
  expect(await page.getByPlaceholder('Tell Ask Kiroa to do something else instead...').inputValue()).toBe('Make it Proposal')

  // Whoever comes back to it is there at once, too.
  await page.keyboard.press('Escape')
  await page.keyboard.press('Control+.')
  await hasFocus('Tell Ask Kiroa', 'textbox')
  // Nothing but a mark is typed after the return, yet the change offered next has to name
  // Proposal, which was typed before the chat was closed.
  await page.keyboard.type('!\n')
  await page.getByRole('definition').filter({ hasText: 'Proposal' }).waitFor()
  await button('Approve').focus()
  await page.keyboard.press('Enter')
  await isAnnounced(/^Done\. It now reads/)
  await page.keyboard.press('Escape')
})

it('leads from page to page, each under its name, and back to the row that was opened', async () => {
  await openHomePage(page)
  await button('Meeting scope: My meetings').focus()
  const dock = page.getByTestId('dock-shell')
  const isInDock = () => dock.evaluate((shell) => shell.contains(document.activeElement))
  // Compares edges in the window: with the dock's top at 680, an element whose bottom is at 700
  // counts as hidden, and one that ends at 680 doesn't.
  const isUnderDock = () =>
    dock.evaluate((shell) => document.activeElement!.getBoundingClientRect().bottom > shell.getBoundingClientRect().top)
  let places = 0
  // Tabs on until the focus gets into the dock, and checks each place on the way there.
  for (await page.keyboard.press('Tab'); !(await isInDock()); await page.keyboard.press('Tab')) {
    places++
    // Just after the chat was left, the dock is still as tall as that.
    await expect.poll(isUnderDock).toBe(false)
  }
  // Without this, a focus that went straight to the dock would pass with nothing checked.
  expect(places).toBeGreaterThan(5)

  const name = 'Pellworth Bakeries: pricing'
  await page.getByRole('region', { name: 'Past meetings' }).getByRole('button', { name }).focus()
  await page.keyboard.press('Enter')
  await hasFocus(name, 'heading')
  await isAnnounced(name)
  await page.keyboard.press('Escape')
  await hasFocus(name, 'button')

  // Space scrolls on for whoever came by mouse, and doesn't open the meeting again.
  await page.getByRole('region', { name: 'Past meetings' }).getByRole('button', { name }).click()
  await hasFocus(name, 'heading')
  await page.keyboard.press('Escape')
  await hasFocus('Upcoming', 'heading')
  await page.keyboard.press('Space')
  await page.keyboard.press('Space')
  await hasFocus('Upcoming', 'heading')

  await page.keyboard.press('Control+k')
  await page.keyboard.type('No such meeting')
  await isAnnounced('No meetings found.')
  await page.keyboard.press('Escape')
  // The search has to give the focus back to the heading that had it before.
  await hasFocus('Upcoming', 'heading')
})

it('leads back from a meeting that has come with one of its sources under the pointer', async () => {
  const name = 'Pellworth Bakeries: pricing'
  const open = async () => {
    await page.getByRole('region', { name: 'Past meetings' }).getByRole('button', { name }).focus()
    pressKeys('Return')
  }
  await openHomePage(page)
  await open()
  // The first visit serves to measure where the source stands. The pointer is put there from the
  // home page, so that on the second visit the source appears beneath it.
  const source = page.locator('.citation-ref-node').first()
  await source.scrollIntoViewIfNeeded()
  const { x, y, width, height } = (await source.boundingBox())!
  pressKeys('Escape')
  await hasFocus(name, 'button')

  useMouse('Kiroa Desktop', 'hover', { x: Math.round(x + width / 2), y: Math.round(y + height / 2) })
  await open()
  await page.getByText('Source 1', { exact: true }).waitFor()
  // A single press has to lead back, even with the card of the source open.
  pressKeys('Escape')
  await expect.poll(() => page.getByRole('region', { name: 'Past meetings' }).isVisible()).toBe(true)
})

import type { Page } from 'playwright-core'
import { eventually } from './running-app.ts'

/**
 * Leads a signed-in user past the first-run questions. These may still be opening, and then take the place of another page. The
 * browser drops keys that are pressed before the page has drawn.
 */
export async function openHomePage(page: Page): Promise<void> {
  await eventually(async () => {
    await page.evaluate(() => void (location.hash = '/events'))
    const hasDrawn = await page.evaluate(() => performance.getEntriesByName('first-contentful-paint').length > 0)
    return hasDrawn && (await page.getByRole('main').isVisible())
  })
}

/** Waits for the home page on a first run. The question about video comes before it only if the feature flags are there in time. */
export async function passVideoQuestion(page: Page): Promise<void> {
  const [home, proceed] = [page.getByRole('heading', { name: 'Upcoming' }), page.getByRole('button', { name: 'Continue without video' })]
  await home.or(proceed).waitFor()
  if (await proceed.isVisible())
    await page
      .getByRole('button', { name: /^Continue/ })
      .last()
      .click()
  await home.waitFor()
}

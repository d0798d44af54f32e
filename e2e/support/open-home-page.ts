import type { Page } from 'playwright-core'
import { eventually } from './running-app.ts'

/** Leads a signed-in user past the first-run questions. These may still be opening, and then take the place of another page. */
export async function openHomePage(page: Page): Promise<void> {
  await eventually(async () => {
    await page.evaluate(() => void (location.hash = '/events'))
    return await page.getByRole('main').isVisible()
  })
}

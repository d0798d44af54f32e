import { join } from 'node:path'
import axe from 'axe-core'
import type { Page } from 'playwright-core'

/** With this set to a folder, every view that is checked leaves its pictures there. */
const PICTURES = process.env.KIROA_PICTURES
const STANDARDS = ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa']

/** What an accessibility checker has against the page as it stands, light and dark: a line for each element. */
export async function accessibilityFaults(page: Page, view: string, { isAlwaysDark = false } = {}): Promise<string[]> {
  await page.evaluate(axe.source)
  const options: axe.RunOptions = {
    runOnly: STANDARDS,
    iframes: false,
    resultTypes: ['violations'],
    rules: {
      // Buttons that show a name or a date are labelled with what they do. The checker itself calls this rule experimental.
      'label-content-name-mismatch': { enabled: false },
      // An open menu keeps the keyboard to itself, as a dialog does, which the checker does not know.
      'aria-hidden-focus': { enabled: (await page.getByRole('menu').count()) === 0 }
    }
  }
  const faults = new Set<string>()
  for (const theme of isAlwaysDark ? ['dark'] : ['dark', 'light']) {
    await page.evaluate(async (isDark) => {
      document.documentElement.classList.toggle('dark', isDark)
      // Colours are judged where their fading ends.
      await new Promise(requestAnimationFrame)
      for (const animation of document.getAnimations()) if (animation.effect?.getComputedTiming().endTime !== Infinity) animation.finish()
    }, theme === 'dark')
    if (PICTURES) await page.screenshot({ path: join(PICTURES, `${view} (${theme}).png`) })
    const { violations } = await page.evaluate((options) => (window as unknown as { axe: typeof axe }).axe.run(options), options)
    for (const { id, nodes } of violations)
      for (const { html, failureSummary } of nodes) faults.add(`${view}: ${id}: ${html} ${failureSummary}`)
  }
  return [...faults]
}

import type { Page } from 'playwright-core'

/** Answers the question what to film, which comes once a recording runs, as somebody does who wants no video. */
export async function recordSoundOnly(page: Page): Promise<void> {
  const picker = page.getByRole('dialog', { name: 'Choose what to record' })
  await picker.getByRole('button', { name: 'Cancel' }).click()
  await picker.waitFor({ state: 'detached' })
}

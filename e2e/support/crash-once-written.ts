import type { Page } from 'playwright-core'
import type { RunningApp } from './running-app.ts'

/** Kills the app once the disk has caught up: with the write that was under way at the last key, and the one that follows it. */
export async function crashOnceWritten(app: RunningApp, page: Page): Promise<void> {
  await page.evaluate(async () => {
    const { auth, noteDraft } = window.desktopBridge
    const { orgId, userId } = (await auth.getSession())!
    // This changes nothing, and is answered when all that came before is written.
    for (let write = 0; write < 2; write++) await noteDraft.delete({ orgId, ownerId: userId, draftId: 'none' })
  })
  await app.crash()
}

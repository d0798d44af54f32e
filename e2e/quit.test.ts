import { afterAll, expect, it } from 'vitest'
import { startBackend } from '../backend/start-backend.ts'
import { RunningApp } from './support/running-app.ts'
import { signedInHome } from './support/signed-in-home.ts'

const backend = await startBackend()
afterAll(() => backend.close())

it('lets the page keep the last words of a note', async () => {
  const home = signedInHome(backend)
  const start = () => new RunningApp({ home, environment: { KIROA_WEBAPP_URL: backend.origin } })

  const first = start()
  const key = await (
    await first.mainPage()
  ).evaluate(async () => {
    const { auth, noteDraft } = window.desktopBridge
    const { orgId, userId: ownerId } = (await auth.getSession())!
    const note = { version: 1, orgId, ownerId, draftId: 'd1', createdAt: 1, updatedAt: 1, yjsStateBase64: '' } as const
    addEventListener('beforeunload', () => void noteDraft.save({ ...note, title: 'Last words' }))
    return { orgId, ownerId, draftId: 'd1' }
  })
  expect(await first.quit()).toBe(0)

  const second = start()
  const draft = await (await second.mainPage()).evaluate((draftKey) => window.desktopBridge.noteDraft.load(draftKey), key)
  expect(draft?.title).toBe('Last words')
  expect(await second.quit()).toBe(0)
})

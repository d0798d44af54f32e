import { expect, it, onTestFinished, vi } from 'vitest'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { transcriptOf } from '../backend/meetings/transcript.ts'
import { startBackend } from '../backend/start-backend.ts'
import { NetworkCable } from './support/network-cable.ts'
import { noteAtBackend } from './support/note-at-backend.ts'
import { openHomePage } from './support/open-home-page.ts'
import { PATIENCE_MS } from './support/patience.ts'
import { eventually, RunningApp } from './support/running-app.ts'
import { signedInHome } from './support/signed-in-home.ts'
import { reads } from './support/spoken-text.ts'

const SPOKEN = 'I will send you the contract on Monday morning.'
const TYPED = 'Ask for the price'

it.each(['quit', 'crash'] as const)(
  'sends after a %s what was said and typed in a dead network, with the microphone closed, and lists it once',
  async (end) => {
    const [backend, sound] = await Promise.all([startBackend(), VirtualSound.start()])
    const { records } = backend
    const meetingCount = records.of('meeting').all().length
    const cable = await NetworkCable.to(backend)
    const home = signedInHome(backend)
    const addresses = { KIROA_WEBAPP_URL: cable.origin, KIROA_REALTIME_HOST: new URL(cable.origin).host }
    const start = () => new RunningApp({ home, environment: { ...addresses, ...sound.environment } })
    let app = start()
    onTestFinished(async () => {
      await app.crash()
      cable.pullOut()
      await Promise.all([backend.close(), sound.stop()])
    })

    let page = await app.mainPage()
    await openHomePage(page)
    cable.goDead()
    await page.getByRole('button', { name: 'New note', exact: true }).click()
    await page.locator('.ProseMirror:focus').waitFor()
    await page.keyboard.type(TYPED)
    await eventually(() => sound.isRecorded())
    await sound.say(SPOKEN, 'room')
    await page.getByRole('button', { name: 'Stop', exact: true }).click()
    await eventually(async () => !(await sound.isRecorded()))
    await app[end]()

    cable.comeBack()
    app = start()
    page = await app.mainPage()
    await openHomePage(page)
    const session = await eventually(() => records.of('local_session').find(({ status }) => status === 'COMPLETED'))
    await eventually(() => transcriptOf(records, session.meeting_id).length > 0)
    expect(transcriptOf(records, session.meeting_id)[0]!.text).toSatisfy((written: string) => reads(written, SPOKEN))
    await vi.waitFor(() => expect(noteAtBackend(backend, session.meeting_id)).toBe(TYPED), PATIENCE_MS)
    expect(await sound.isRecorded()).toBe(false)
    await page.getByTestId(`meeting-row-${session.meeting_id}`).waitFor()
    await page.getByText('On this device only').waitFor({ state: 'detached' })
    expect(records.of('meeting').all()).toHaveLength(meetingCount + 1)
  }
)

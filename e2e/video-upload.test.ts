/*
 * Takes recordings through export, playback, upload and deletion in the real app, with a backend
 * and a virtual sound server of its own. Recordings are written to disk before the app starts, two
 * for one meeting and one for another. The tests build on each other and must run in this order:
 * the upload leaves the video that the next test is refused for, later the local files go and the
 * backend's copy plays, and then the sound server stops for good. The last test cuts the
 * connection to the page, so no test that uses it can follow.
 */
import { execFile } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startBackend } from '../backend/start-backend.ts'
import { RecordingIndex } from '../main/media/recordings/recording-index.ts'
import { recordSession } from '../main/media/test-support/recorded-session.ts'
import { startVirtualSound } from '../scripts/virtual-sound.mjs'
import { accessibilityFaults } from './support/accessibility.ts'
import { fillsScreen, pressKeys, useMouse, windowTitles } from './support/desktop.ts'
import { environmentOf } from './support/environment-of.ts'
import { openHomePage } from './support/open-home-page.ts'
import { planMeeting } from './support/planned-meeting.ts'
import { eventually, RunningApp, userDataIn } from './support/running-app.ts'
import { signedInHome } from './support/signed-in-home.ts'

/**
 * Also read as a label, 0:50, so it must have two digits and stay below 60. The upload test counts
 * on the 32 parts that a film of this length makes.
 */
const SECONDS = 50

const backend = await startBackend()
const { trouble, files } = backend.recordings
const sound = await startVirtualSound()
const home = signedInHome(backend)
const user = backend.records.of('user').all()[0]!
const meeting = backend.records.of('meeting').find(({ owner_user_id, is_recorded }) => owner_user_id === user.id && is_recorded === true)!
const earlier = await keepRecording('2026-10-01T10:00:00.000Z', 2)
const latest = await keepRecording('2026-10-01T10:05:00.000Z', SECONDS)
const ofDeletedMeeting = await keepRecording('2026-10-01T11:00:00.000Z', 10, planMeeting(backend, 'Wrong number', -60))

let app: RunningApp
let page: Page

beforeAll(openMeeting)
// A test has already stopped the sound server by then, so its stop must bear a second call.
afterAll(async () => {
  await app.quit()
  await backend.close()
  await sound.stop()
})

/** Leaves a recording of the meeting as its capture does, with a picture that fills megabytes. */
async function keepRecording(createdAt: string, seconds: number, meetingId = meeting.id) {
  const root = await recordSession(join(userDataIn(home), 'Recordings'), { seconds })
  const capture = join(root, 'raw/capture.mp4')
  // The picture is nearly lossless, which makes the file large enough for many parts. A key frame
  // every 15 frames, at 15 a second, starts a new fragment each second. The text is split at
  // spaces, so no value in it may contain one; the path is added apart.
  const encoding = `-v error -y -f lavfi -i testsrc2=s=640x360:r=15:d=${seconds} -preset ultrafast -qp 4 -g 15 -movflags frag_keyframe+empty_moov`
  await promisify(execFile)('ffmpeg', [...encoding.split(' '), capture])
  const manifest = JSON.parse(readFileSync(join(root, 'session.json'), 'utf8')) as { sessionId: string }
  const identity = { sessionId: manifest.sessionId, recordingId: crypto.randomUUID(), meetingId, createdAt }
  // The identity comes last and overrides what the session had. The upload test expects the offset
  // of 1500 ms at the backend.
  writeFileSync(join(root, 'session.json'), JSON.stringify({ ...manifest, ...identity, transcriptOffsetMs: 1500 }))
  const entry = { ...identity, root, partial: false, format: 'mp4' as const, videoBytes: statSync(capture).size }
  await new RecordingIndex(userDataIn(home)).save({ userId: user.id, orgId: backend.signIns.organization.id }, entry)
  return entry
}

async function openMeeting(): Promise<void> {
  app = new RunningApp({ home, environment: { ...environmentOf(backend), ...sound.environment } })
  page = await app.mainPage()
  await visitMeeting()
}

async function visitMeeting(meetingId = meeting.id): Promise<void> {
  // By way of the home page: setting the hash it already has would change nothing, and a preview
  // still on show from the last meeting could be taken for the new one.
  await openHomePage(page)
  await page.getByTestId('meeting-media-preview').waitFor({ state: 'detached' })
  await page.evaluate((id) => void (location.hash = `/meetings/${id}`), meetingId)
}

const press = (name: string) => page.getByRole('button', { name }).click()
const shows = (text: string | RegExp, timeout?: number) => page.getByText(text).filter({ visible: true }).waitFor({ timeout })
/**
 * The video of a recording that is not chosen stays in the page, hidden, so the visible one is
 * picked.
 */
const player = () => page.locator('video[controls]:visible')
const hashOf = (path: string) => createHash('sha256').update(readFileSync(path)).digest('hex')
const uploads = () => backend.records.of('meeting_recording').all()
const deleteRecordings = (...ids: string[]) => page.evaluate((list) => window.desktopBridge.meetingMediaPoc.deleteRecordings(list), ids)

/** If the player doesn't, the error tells what it does. */
async function playsBeyond(seconds: number): Promise<void> {
  const state = () =>
    player().evaluate(({ paused, currentTime, seeking, readyState, networkState, error }: HTMLVideoElement) => {
      return { paused, currentTime, seeking, readyState, networkState, error: error?.message }
    })
  const plays = async () => {
    const { paused, currentTime } = await state()
    return !paused && currentTime > seconds
  }
  await eventually(plays).catch(async (cause: unknown) => {
    throw new Error(`The player does not play: ${JSON.stringify(await state())}`, { cause })
  })
}

/** Clicks on the player's own play button. */
async function playOrPause(): Promise<void> {
  // The browser's own controls cannot be reached by a locator, so the click goes by distance: 30
  // pixels from the left, 52 from the bottom.
  const { height } = (await player().boundingBox())!
  await player().click({ position: { x: 30, y: height - 52 } })
}

/** Clicks into the player's own time line. */
async function jumpTo(share: number): Promise<number> {
  const { width, height } = (await player().boundingBox())!
  await player().click({ position: { x: width * share, y: height - 22 } })
  // Gives the share reached, such as 0.6 for second 30 of 50. The click lands only roughly, so
  // callers allow for a margin.
  return await player().evaluate((video: HTMLVideoElement) => video.currentTime / video.duration)
}

it('exports a meeting’s recordings, plays them, and jumps about in one', async () => {
  // On a busy machine the export takes its time.
  await shows(`0:${SECONDS}`, 120_000)
  expect(await accessibilityFaults(page, 'folded recording')).toEqual([])
  await press('Play recording')
  await playsBeyond(0.2)
  expect(await jumpTo(0.6)).toBeGreaterThan(0.5)
  // That is second 31, one more than the jump to 0.6 aims at, so the video has to go on playing
  // from there.
  await playsBeyond(SECONDS * 0.62)
  expect(await jumpTo(0.1)).toBeLessThan(0.5)
  await player().click()
  expect(await player().evaluate((video: HTMLVideoElement) => video.paused)).toBe(true)
  await playOrPause()
  await eventually(() => player().evaluate((video: HTMLVideoElement) => !video.paused))

  await page.getByRole('tab', { name: /^Recording 1/ }).click()
  await shows(/^0:02 · /)
  // Both videos are still in the page; changing the tab must have paused the one that was playing.
  expect(await page.locator('video').evaluateAll((videos: HTMLVideoElement[]) => videos.map(({ paused }) => paused))).toEqual([true, true])
  await press('Next recording')
})

it('uploads through a failed part, an expired address, a pause and a killed app, and sends no part twice', async () => {
  const stalls = (...parts: number[]) => parts.map((part) => ({ kind: 'stall', at: 'part', part }) as const)
  const range = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, index) => from + index)
  // Sorted in a copy, as parts go up several at once and arrive in no fixed order. The list starts
  // anew with each misbehave().
  const sent = () => trouble.sentParts.toSorted((one, other) => one - other)

  // Part 2 is sent again after its failure and part 4 after its expired address. With 9 to 11
  // stalled, 8 of 32 parts are done, which is 25%, after 13 sendings.
  trouble.misbehave({ next: [{ kind: 'fail', at: 'part', part: 2 }, { kind: 'expire', at: 'presign', part: 4 }, ...stalls(9, 10, 11)] })
  await press('Upload to Kiroa')
  await shows('Uploading to Kiroa · 25% · saved on this computer')
  // The last three go at once, in any order.
  await eventually(() => sent().length === 13)
  expect(sent()).toEqual([1, 2, 2, 3, 4, 4, ...range(5, 11)])
  expect((await deleteRecordings(latest.sessionId)).failedSessionIds).toEqual([latest.sessionId])

  expect(await accessibilityFaults(page, 'uploading recording')).toEqual([])
  await press('Pause')
  // Parts 9 to 11 never finished, so they go again. Stalling from 17 on leaves 16 of 32 done, 50%,
  // after 11 sendings.
  trouble.misbehave({ next: stalls(17, 18, 19) })
  await press('Resume upload')
  await shows('Uploading to Kiroa · 50%')
  await eventually(() => sent().length === 11)
  expect(sent()).toEqual(range(9, 19))

  // The stalled parts are lost with the process, but the 16 finished ones must still be known
  // after the restart, so that just 17 to 32 are sent.
  await app.crash()
  trouble.misbehave()
  await openMeeting()
  await press('Resume upload')
  await shows('Saved to Kiroa')
  expect(sent()).toEqual(range(17, 32))
  // An array has to match in length too, so there is one upload. A precision of -3 lets the
  // duration be off by less than 500 ms.
  expect(uploads()).toMatchObject([{ status: 'READY', duration_ms: expect.closeTo(SECONDS * 1000, -3), transcript_offset_ms: 1500 }])
  // The exported file is what goes up, not the raw capture. Equal hashes show that its parts were
  // joined whole and in order.
  expect(hashOf(files.pathOf(uploads()[0]!))).toBe(hashOf(join(latest.root, 'processed/playback.mp4')))
})

it('refuses a second video for the meeting, and a recording that is none', async () => {
  await press('Play recording')
  await shows('Saved on this computer and synced to Kiroa')
  await press('Previous recording')
  await press('Upload to Kiroa')
  await shows('This meeting already has a video.')
  expect(await page.getByRole('button', { name: 'Retry upload' }).count()).toBe(0)
  expect(await accessibilityFaults(page, 'failed upload')).toEqual([])

  const start = (id: string) => page.evaluate((sessionId) => window.desktopBridge.meetingVideoUpload.start(sessionId), id)
  for (const id of ['', 'x'.repeat(257)]) await expect(start(id)).rejects.toThrow('invalid recording')
  await expect(start('unknown')).rejects.toThrow('recording is not ready to upload')
})

it('deletes a meeting’s recordings with it, also in the middle of an upload, and no others', async () => {
  // The stalled first part keeps the upload from finishing before the meeting is deleted.
  trouble.misbehave({ next: [{ kind: 'stall', at: 'part', part: 1 }] })
  await visitMeeting(ofDeletedMeeting.meetingId)
  await press('Upload to Kiroa')
  await shows(/^Uploading to Kiroa/)
  await press('More meeting actions')
  await page.getByRole('menuitem', { name: 'Delete meeting' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  await eventually(() => !existsSync(ofDeletedMeeting.root))
  expect([earlier, latest].map(({ root }) => existsSync(root))).toEqual([true, true])
  trouble.misbehave()
})

it('plays the uploaded video once the local ones are deleted', async () => {
  expect((await deleteRecordings(earlier.sessionId, latest.sessionId)).failedSessionIds).toEqual([])
  await visitMeeting()
  await press('Play recording')
  await playsBeyond(0.2)
  expect(await player().getAttribute('src')).toContain(backend.origin)
  expect(await jumpTo(0.8)).toBeGreaterThan(0.7)
})

it('goes on where it was when the sound server was restarted', async () => {
  await visitMeeting()
  await press('Play recording')
  await jumpTo(0.6)
  await playsBeyond(SECONDS * 0.6)
  await sound.restart()
  await eventually(() => player().evaluate((video: HTMLVideoElement) => video.paused))
  await playOrPause()
  await playsBeyond(0.2)
  // Playing beyond 0.2 would also hold after a start from zero; this shows that the place, past
  // second 30, was kept.
  expect(await player().evaluate((video: HTMLVideoElement) => video.currentTime)).toBeGreaterThan(SECONDS * 0.6)
})

it('plays a video without its sound once there is no sound server any more', async () => {
  await visitMeeting()
  await shows(`0:${SECONDS}`)
  await sound.stop()
  await press('Play recording')
  await playsBeyond(0.2)
  expect(await page.getByText('Playback could not load').count()).toBe(0)
})

it('lets a video fill the screen, and always finds the way back', async () => {
  const title = 'Kiroa Desktop'
  // Positions are read now, since the page cannot be asked once the connection is closed below.
  const { x, y } = (await page.getByRole('button', { name: 'Full screen' }).boundingBox())!
  const screenWidth = await page.evaluate(() => screen.width)
  // As when a click on a notice leads elsewhere.
  await page.evaluate(() => addEventListener('keydown', ({ key }) => key === 'F8' && (location.hash = '/events')))
  // The testing library keeps a full screen inside the window, so it lets go.
  await page.context().browser()!.close()

  const pressExit = () => useMouse(title, 'left', { x: screenWidth - 24, y: 24 })
  for (const leave of [() => pressKeys('Escape'), pressExit, () => pressKeys('F11'), () => pressKeys('F8')]) {
    await repeatUntil(
      () => useMouse(title, 'left', { x: Math.round(x) + 16, y: Math.round(y) + 16 }),
      () => fillsScreen(title)
    )
    await repeatUntil(leave, () => !fillsScreen(title))
  }
  expect(windowTitles()).toContain(title)
})

/** Nothing tells when the page has followed the window's new size, and until then a click may miss. */
async function repeatUntil(act: () => void, isDone: () => boolean): Promise<void> {
  // Each try acts once and then waits up to 5 seconds, so a slow window is not toggled back by a
  // hasty second click. A miss gives false, and the next try follows, for 30 seconds in all.
  await eventually(() => (act(), eventually(isDone, 5000).catch(() => false)), 30_000)
}

/*
 * Records windows and screens as a page would: a recorder window calls `getDisplayMedia`, the
 * shell's request handler answers with whatever `granted` holds, and the page notes colour, size
 * and timing of the frames it gets. The tests share that recorder, `granted` and the `problems`
 * mock, and build on each other: the recorder is hidden in the first test and shown again in the
 * last. Painted colours tell which picture arrived, and the process list tells whether a grab is
 * still running.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { PNG } from 'pngjs'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { createMeetingMediaPreviewResponse } from '#main/media/preview/preview-response.ts'
import { app } from '#native/shell/app.ts'
import { AppWindow } from '#native/shell/app-window.ts'
import { listCaptureSources, type CaptureSource } from '#native/shell/capture/capture-sources.ts'
import { displayCapture } from '#native/shell/capture/display-capture.ts'
import { openDialog } from '#native/shell/dialog-window.ts'
import { schemes } from '#native/shell/schemes.ts'
import { playableAddress } from '#shared/media/playable-address.ts'
import { descendants } from './support/processes.ts'
import { address, options, prepareShell, runIn, soon } from './support/shell-alone.ts'

const WITH_PICTURES = { thumbnailSize: { width: 320, height: 180 }, fetchWindowIcons: true }
const [RED, GREEN, BLUE] = [
  [200, 0, 0],
  [0, 200, 0],
  [0, 0, 200]
] as const

const problems = vi.fn()
let recorder: AppWindow
/**
 * Stays undefined until a test sets it, which makes the handler refuse; it is read at each
 * request, so an assignment is enough to change the answer.
 */
let granted: CaptureSource | undefined

beforeAll(async () => {
  prepareShell()
  app.on('problem', problems)
  displayCapture.setRequestHandler(() => granted)
  recorder = await openWindow('Recorder', GREEN)
})

afterAll(() => app.release())

async function openWindow(title: string, color: readonly number[]): Promise<AppWindow> {
  const window = new AppWindow(options)
  await window.page.load(address)
  await runIn(window, `document.title = '${title}'`)
  await paint(window, color)
  window.setBounds({ x: 100, y: 100 })
  return window
}

const paint = (window: AppWindow, color: readonly number[]) =>
  runIn(window, `document.documentElement.style.background = 'rgb(${color.join()})'`)
/**
 * One matcher per channel, 12 either way: 200 takes 188 to 212, and 0 takes up to 12, so a slight
 * shift in the video passes while RED, GREEN and BLUE stay apart.
 */
const near = (color: readonly number[]) => color.map((part) => expect.toSatisfy((seen: number) => Math.abs(seen - part) <= 12))
const grabbers = () => descendants(process.pid).filter(({ command }) => command.includes('x11grab'))

/** The page keeps the size of the latest frame in `seen`, and its colour in the middle and at the left edge. */
const capture = (width: number, height: number) =>
  runIn(
    recorder,
    `navigator.mediaDevices.getDisplayMedia({ video: {
      width: { max: 1920, ideal: ${width} }, height: { max: 1920, ideal: ${height} }, frameRate: { max: 30 }
    } }).then((stream) => {
      const [track] = stream.getVideoTracks()
      const copy = track.clone()
      const seen = (window.seen = { count: 0, time: -1, isInOrder: true, hasEnded: false })
      window.stop = () => (track.stop(), copy.stop())
      track.onended = () => (seen.hasEnded = true)
      const pen = new OffscreenCanvas(9, 9).getContext('2d')
      new MediaStreamTrackProcessor({ track: copy }).readable.pipeTo(new WritableStream({ write(frame) {
        pen.drawImage(frame, 0, 0, 9, 9)
        seen.isInOrder &&= frame.timestamp > seen.time
        const [color, edge] = [4, 0].map((x) => [...pen.getImageData(x, 4, 1, 1).data.slice(0, 3)])
        Object.assign(seen, { time: frame.timestamp, count: seen.count + 1, width: frame.displayWidth, color, edge })
        frame.close()
      } }))
      return track.getSettings()
    }, (error) => error.name)`
  )
/**
 * Each granted `capture` puts a new object in `window.seen`, so `count`, `isInOrder` and
 * `hasEnded` speak of the latest recording.
 */
const seen = () => runIn(recorder, 'seen') as Promise<{ count: number }>
const sees = (expected: object) => soon(async () => expect(await seen()).toMatchObject(expected))

it('gives a hidden page the chosen window, whatever lies over it or happens to it, until it closes', async () => {
  expect(await capture(1600, 500)).toBe('NotAllowedError')
  const subject = await openWindow('Sübject', RED)
  // Opens at the same place as the subject and lies over it, so a grab of the screen area would
  // show BLUE.
  const cover = await openWindow('Cover', BLUE)
  // Helper windows of the app are not among what can be recorded.
  const question = openDialog({ title: 'Question', width: 200, height: 100, html: 'Sure?' })
  await question.shown
  granted = await soon(async () => {
    const sources = await listCaptureSources('window', WITH_PICTURES)
    expect(sources.map(({ name }) => name)).toEqual(['Cover', 'Sübject', 'Recorder'])
    const { width, height, data } = PNG.sync.read(sources[1]!.thumbnail!)
    // Four bytes a pixel, row 90, column 100: at a width of 320 the offset is (90 * 320 + 100) * 4
    // = 115600, and the three bytes there are red, green and blue.
    expect([height, ...data.subarray((90 * width + 100) * 4).subarray(0, 3)]).toEqual([180, ...near(RED)])
    expect(PNG.sync.read(sources[1]!.icon!).width).toBe(32)
    return sources[1]
  })
  question.window.destroy()
  const windowId = granted!.id.split(':')[1]!
  recorder.hide()

  expect(await capture(1600, 500)).toMatchObject({ width: 1600, frameRate: 15 })
  await sees({ width: 1600, color: near(RED), edge: near([0, 0, 0]) })
  await runIn(recorder, 'stop()')
  await capture(600, 400)
  await sees({ width: 600, color: near(RED), edge: near(RED) })
  // Narrower than the frame: at 400 high the picture is about 300 wide, which leaves some 150
  // black pixels on either side. The edge sample covers the first ninth, about 67 pixels.
  subject.setBounds({ width: 301, height: 401 })
  await sees({ width: 600, color: near(RED), edge: near([0, 0, 0]) })
  // At x = -200 the middle of a 301 pixel window lies some 50 pixels off the screen, so GREEN
  // can't come from the visible part of the desktop.
  execFileSync('xdotool', ['windowmove', windowId, '-200', '100'])
  await paint(subject, GREEN)
  await sees({ color: near(GREEN) })

  execFileSync('xdotool', ['windowminimize', '--sync', windowId])
  await soon(() => expect(grabbers()).toEqual([]))
  const { count } = await seen()
  // With no grab left, at least three more frames must still reach the page.
  await sees({ count: expect.toSatisfy((now: number) => now > count + 2), hasEnded: false })
  // Painted while minimised, so RED shows that grabbing has begun anew once the window is back.
  await paint(subject, RED)
  subject.focus()
  await sees({ color: near(RED) })

  subject.destroy()
  cover.destroy()
  await sees({ hasEnded: true, isInOrder: true })
  expect([grabbers(), problems.mock.calls]).toEqual([[], []])
})

it('goes on with a window that was minimised while the shell was busy', async () => {
  const subject = await openWindow('Subject', RED)
  granted = (await listCaptureSources('window', WITH_PICTURES))[0]
  await capture(600, 400)
  await sees({ color: near(RED) })
  execFileSync('xdotool', ['windowminimize', '--sync', granted!.id.split(':')[1]!])
  // Blocks this process, and the shell that runs in it, for a second, so the shell can't react to
  // the minimising before the window is called back.
  execFileSync('sleep', ['1'])
  subject.focus()
  // Longer than the shell waits for a page that has not asked again.
  await new Promise((resolve) => setTimeout(resolve, 33_000))
  expect(await seen()).toMatchObject({ hasEnded: false, color: near(RED) })
  subject.destroy()
  await sees({ hasEnded: true })
})

it('captures a screen, for nobody without the secret, and ends when either side says so', async () => {
  granted = (await listCaptureSources('screen', WITH_PICTURES))[0]
  expect(granted).toMatchObject({ name: 'Entire screen', thumbnail: expect.any(Buffer) })
  expect(await capture(640, 360)).toMatchObject({ width: 640 })
  await sees({ width: 640 })
  const { url, secret } = (await runIn(recorder, `shell.invoke('shell:display-capture', { video: true })`)) as Record<string, string>
  // Same length as the secret, so the content alone decides. Node's `fetch` rejects this way when
  // the connection fails; an HTTP error status would resolve.
  await expect(fetch(url!, { method: 'POST', body: 'x'.repeat(secret!.length) })).rejects.toThrow('fetch failed')
  await expect(fetch(url!)).rejects.toThrow('fetch failed')
  await runIn(recorder, 'stop()')
  await soon(() => expect(grabbers()).toEqual([]))

  await capture(640, 360)
  // This time the shell ends it, and the page must hear of it through `onended`; a track's own
  // `stop()` fires no such event.
  await displayCapture.endStreams()
  await sees({ hasEnded: true })
  await soon(() => expect(grabbers()).toEqual([]))
})

it('plays a long file of the media scheme and jumps in it, a piece at a time', async () => {
  const file = join(mkdtempSync(join(tmpdir(), 'kiroa-video-')), 'playback.mp4')
  const noise =
    '-v error -f lavfi -i nullsrc=s=320x180:r=15:d=60,noise=alls=100:allf=t -preset ultrafast -pix_fmt yuv420p -movflags +faststart'
  execFileSync('ffmpeg', [...noise.split(' '), file])
  schemes.handle('meeting-media', (request) => createMeetingMediaPreviewResponse(request, () => file))
  recorder.show()
  // Jumps to 55 and plays the last five seconds at four times the speed, in about 1.25 seconds. An
  // error resolves with its message, so the comparison below shows it.
  const outcome = await runIn(
    recorder,
    `new Promise((resolve) => {
      const video = Object.assign(document.createElement('video'), { muted: true, playbackRate: 4, src: '${playableAddress('meeting-media://token/playback.mp4')}' })
      video.onloadedmetadata = () => ((video.currentTime = 55), video.play())
      video.onended = () => resolve(video.currentTime)
      video.onerror = () => resolve(video.error.message)
    })`
  )
  expect([outcome, problems.mock.calls]).toEqual([60, []])
})

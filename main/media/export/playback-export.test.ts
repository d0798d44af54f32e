/*
 * Runs exports and prunings on recordings made in temporary folders, with the real FFmpeg unless a
 * script or a missing program takes its place. `recordSession` builds a session from spans of
 * picture and sound; after the export `watch` measures how long both last and when a flash and a
 * tone appear, so a shift between them shows as a number. Troubled disks, torn journals and
 * failing runs are judged by the error's text, by what is left in `processed` and by the answer of
 * `pruneRawCapture`.
 */
import { appendFileSync, existsSync, readdirSync, readFileSync, rmSync, statSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs'
import { link } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { readSession, writeSession } from '../session/session-folder.ts'
import { recordSession, watch } from '../test-support/recorded-session.ts'
import { temporaryFolder } from '../test-support/temporary-folder.ts'
import { diskError, failNext, leaveFree } from '../test-support/troubled-disk.ts'
import { abandonExports, exportMeetingPlayback, pruneRawCapture } from './playback-export.ts'

// The real functions go on working, but a test can replace one of them, as is done with `link`
// below.
vi.mock('node:fs/promises', { spy: true })

type Played = Parameters<typeof recordSession>[1]

/**
 * Two segments with two seconds missing in between. The flash lies in the second, so a playback of
 * the first alone cannot show it.
 */
const RELOADED: Played = {
  seconds: 5,
  video: [
    [0, 1],
    [3, 5]
  ],
  flashAt: 4
}

const record = (played?: Played) => recordSession(temporaryFolder(), played)
/**
 * Takes 2.9 for 3, but not 2.8. A time that is undefined fails too, since NaN is not below the
 * limit.
 */
const about = (seconds: number) => expect.toSatisfy((seen: number) => Math.abs(seen - seconds) < 0.15, `about ${seconds}`)
const processed = (root: string) => readdirSync(join(root, 'processed')).sort()
const editLines = (path: string, edit: (lines: string[]) => string[]) =>
  writeFileSync(path, edit(readFileSync(path, 'utf8').split('\n')).join('\n'))

/** A program in FFmpeg's place that does something else when its arguments match. */
function ffmpegThat(pattern: string, action: string): { ffmpegPath: string } {
  const ffmpegPath = join(temporaryFolder(), 'ffmpeg')
  // The pattern is matched against all arguments in one string. An action that does not exit or
  // `exec` falls through to the real FFmpeg, as does a run that does not match.
  writeFileSync(ffmpegPath, `#!/bin/bash\ncase "$*" in ${pattern}) ${action};; esac\nexec ffmpeg "$@"`, { mode: 0o755 })
  return { ffmpegPath }
}

it('keeps a recording from the other users of the machine', async () => {
  const directory = join(temporaryFolder(), 'chosen')
  const root = await recordSession(directory, { ...RELOADED, isUnfinished: true })
  await exportMeetingPlayback(root)
  const entries = [directory, ...readdirSync(directory, { recursive: true, encoding: 'utf8' }).map((name) => join(directory, name))]
  // Keeps the entries with any permission for group or others: 0o600 leaves 0 under the mask,
  // 0o644 leaves 0o044.
  const open = entries.map((path) => ({ path, entry: statSync(path) })).filter(({ entry }) => (entry.mode & 0o077) !== 0)
  // Without this, a listing that came back almost empty would pass.
  expect(entries.length).toBeGreaterThan(10)
  expect(open.map(({ path }) => path)).toEqual([])
})

// Spans are on the recording's clock, expected times on the playback's, which begins with the
// picture. Picture from 0.6 to 3 lasts 2.4 seconds, and a flash at 1 is seen at 0.4. The last
// entry, if there is one, is the reason for which the raw files must stay.
it.each<[string, Played, { picture: number; flashAt: number }, string?]>([
  ['sound that began first', { video: [[0.6, 3]] }, { picture: 2.4, flashAt: 0.4 }],
  ['sound that began later, as WebM', { format: 'webm', sound: [[0.5, 2]] }, { picture: 3, flashAt: 1 }],
  [
    'sound that broke off for a while',
    {
      seconds: 4,
      sound: [
        [0, 1],
        [2.5, 4]
      ],
      flashAt: 3
    },
    { picture: 4, flashAt: 3 }
  ],
  [
    'sound that seems to begin again before it ended',
    {
      sound: [
        [0, 1.1],
        [1, 3]
      ],
      flashAt: 0.4
    },
    { picture: 3, flashAt: 0.4 }
  ],
  ['a page that was reloaded, and sound that went on', { ...RELOADED, sound: [[0, 9]] }, { picture: 5, flashAt: 4 }, 'transcoded'],
  [
    'a page that was reloaded, and sound that ended early, as WebM',
    { format: 'webm', ...RELOADED, sound: [[0, 4.5]] },
    { picture: 5, flashAt: 4 },
    'transcoded'
  ],
  [
    'a killed app',
    {
      isUnfinished: true,
      sound: [
        [0, 0.5],
        [0.8, 3]
      ]
    },
    { picture: 3, flashAt: 1 },
    'recovered'
  ]
])('puts picture and sound together after %s', async (_, played, { picture, flashAt }, reasonToKeep) => {
  const root = await record(played)
  const [result, same] = await Promise.all([exportMeetingPlayback(root), exportMeetingPlayback(root)])
  // The very same object, not an equal one: the second call has to join the export that is under
  // way.
  expect(same).toBe(result)
  expect(await watch(result.path)).toMatchObject({
    picture: about(picture),
    // It ends with the picture, up to what is written at once.
    sound: expect.toSatisfy((seconds: number) => Math.abs(seconds - picture) < 0.5, `about ${picture}`),
    flashAt: about(flashAt),
    toneAt: about(flashAt)
  })
  // The tone is in the computer's sound only, so the microphone's track must have none; swapped
  // tracks would show here.
  expect((await watch(join(root, result.sourceTracks!.systemFile!))).toneAt).toEqual(about(flashAt))
  expect((await watch(join(root, result.sourceTracks!.microphoneFile!))).toneAt).toBeUndefined()
  expect(await pruneRawCapture(root)).toMatchObject(reasonToKeep ? { pruned: false, reason: reasonToKeep } : { pruned: true })
  expect(existsSync(join(root, 'raw/mic.wav'))).toBe(Boolean(reasonToKeep))
  // Nothing is left to make, so FFmpeg is not started and a program that does not exist does no
  // harm, even where the raw files are gone by now.
  expect(await exportMeetingPlayback(root, { ffmpegPath: 'not-needed' })).toEqual(result)
})

it('keeps all the sound and all raw files where a stitch fails and only the first segment is played', async () => {
  const root = await record(RELOADED)
  // Five general arguments come first, then `-f mp4 -i`, so `$9` is the path of the first input.
  // The reason noted below must show it without the folder of the recording.
  const { path } = await exportMeetingPlayback(root, ffmpegThat('*libx264*', 'echo "no $9" >&2; exit 1'))
  // The picture is only the first segment, yet the sound runs its full five seconds, with the tone
  // that belongs to the lost part.
  expect(await watch(path)).toMatchObject({ sound: about(5), toneAt: about(4) })
  expect((await readSession(root))!.playbackExport!.video).toEqual({
    mode: 'copy',
    droppedSegments: 1,
    fallbackFrom: 'libx264',
    fallbackReason: 'FFmpeg playback export failed: no <recording>/raw/capture.mp4'
  })
  expect(await pruneRawCapture(root)).toEqual({ pruned: false, reason: 'segments-left-out' })
})

it('never takes a file for a list of others', async () => {
  const root = await record({ sound: [] })
  writeFileSync(join(root, 'raw/private.mp4'), readFileSync(join(root, 'raw/capture.mp4')))
  // Read as a list, this would play the file beside it. FFmpeg is told that the input is MP4, so
  // it has to reject the text.
  writeFileSync(join(root, 'raw/capture.mp4'), 'ffconcat version 1.0\nfile private.mp4\n')
  await expect(exportMeetingPlayback(root)).rejects.toThrow('Invalid data')
})

it.each<[string, string, Played]>([
  ['a copy', '*copy*', {}],
  ['a stitch', '*libx264*', RELOADED]
])('publishes nothing when the disk fills at the end of %s, though FFmpeg ends well', async (_, run, played) => {
  const root = await record(played)
  // The last argument is the draft. The script leaves half a file there and exits with 0, so only
  // the message tells that the run has failed.
  const filling = ffmpegThat(run, 'echo half > "${@: -1}"; echo "Error writing trailer: No space left on device" >&2; exit 0')
  // For the stitch this also shows that no copy was tried: the script would have let that through,
  // and it would have succeeded.
  await expect(exportMeetingPlayback(root, filling)).rejects.toThrow('No space left on device')
  expect(processed(root)).toEqual([])
})

it('keeps the raw files of a video that FFmpeg could read only up to a hole', async () => {
  const root = await record({ seconds: 5 })
  const capture = join(root, 'raw/capture.mp4')
  const bytes = readFileSync(capture)
  // The zeros begin right behind the type of an `mdat` box in the second half and reach 40 bytes
  // past the next `moof`, so the head of the following fragment is lost too.
  const hole = bytes.indexOf('mdat', bytes.length / 2) + 4
  writeFileSync(capture, bytes.fill(0, hole, bytes.indexOf('moof', hole) + 40))
  expect((await watch((await exportMeetingPlayback(root)).path)).picture).toBeLessThan(4.5)
  // The export itself succeeds; the mark in the manifest is what holds the raw files back.
  expect(await pruneRawCapture(root)).toEqual({ pruned: false, reason: 'damaged' })
})

it('publishes no file before it is on the disk', async () => {
  const root = await record()
  await failNext('sync', 'EIO')
  await expect(exportMeetingPlayback(root)).rejects.toThrow("the recording's folder could not be used (EIO)")
  // Neither the playback nor its draft may remain.
  expect(processed(root)).toEqual([])
})

it('exports what there is when sound or picture is missing, also behind a header', async () => {
  const [silent, blind, empty] = await Promise.all([record({ sound: [] }), record(), record({ sound: [], video: [] })])
  const capture = join(blind, 'raw/capture.mp4')
  // Four bytes of size stand before the type `moof`, so the cut falls exactly where the first
  // fragment begins and only the header is left.
  truncateSync(capture, readFileSync(capture).indexOf('moof') - 4)
  expect(await exportMeetingPlayback(silent)).not.toHaveProperty('sourceTracks')
  expect(await watch((await exportMeetingPlayback(blind)).path)).toMatchObject({ picture: 0, sound: about(3) })
  expect([await readSession(silent), await readSession(blind)]).toMatchObject([
    { recovery: { audio: 'missing' } },
    { recovery: { video: 'missing' } }
  ])
  await expect(exportMeetingPlayback(empty)).rejects.toThrow('Cannot export playback: nothing was captured')
})

it('plays a video that is torn in its last chunk as far as it goes, and keeps the raw files', async () => {
  const root = await record({ seconds: 5, isUnfinished: true })
  const capture = join(root, 'raw/capture.mp4')
  // Leaves the last fragment with 30 bytes from its type on, so the playback ends about a second
  // early.
  truncateSync(capture, readFileSync(capture).lastIndexOf('moof') + 30)
  expect(await watch((await exportMeetingPlayback(root)).path)).toMatchObject({ picture: about(4), flashAt: about(1), toneAt: about(1) })
  expect(await pruneRawCapture(root)).toMatchObject({ pruned: false })
})

it('cuts no sound behind a journal that is torn in its middle, however often it is tried', async () => {
  const root = await record({ seconds: 5, isUnfinished: true })
  const [journal, wav] = [join(root, 'raw/audio-timestamps.jsonl'), join(root, 'raw/system.wav')]
  // Makes the entry at index 20 a line of broken JSON, with whole entries before and after it.
  editLines(journal, (lines) => lines.with(20, '{"sequence":20,"ep'))
  const [torn, { size }] = [readFileSync(journal, 'utf8'), statSync(wav)]
  // This try fails for want of FFmpeg. The next one must still find all it needs, whatever the
  // first has already done to the journal.
  await expect(exportMeetingPlayback(root, { ffmpegPath: 'not-installed' })).rejects.toThrow(
    'Playback processing component is unavailable; reinstall'
  )
  const { path } = await exportMeetingPlayback(root)
  expect(await watch(path)).toMatchObject({ picture: about(5), toneAt: about(1) })
  // 32,000 frames are two seconds at 16,000 a second: the sound is described only up to the torn
  // line.
  expect(await readSession(root)).toMatchObject({ recovery: { audio: 'rebuilt-from-journal' }, audio: { frames: 32_000, received: true } })
  // The WAV file keeps its full size, though the manifest now counts fewer frames, and the torn
  // journal is kept word for word beside the new one.
  expect([statSync(wav).size, readFileSync(`${journal}.damaged`, 'utf8')]).toEqual([size, torn])
})

it('salvages as far as both files reach, from a journal of any size', async () => {
  const root = await record({
    isUnfinished: true,
    sound: [
      [0, 1],
      [1, 3]
    ]
  })
  const journal = join(root, 'raw/audio-timestamps.jsonl')
  // Puts some 600 kB of blank lines behind each entry, which a reader must get through without
  // taking them for damage.
  editLines(journal, (lines) => lines.flatMap((line) => [line, ...Array<string>(600).fill(' '.repeat(1000))]))
  appendFileSync(journal, Buffer.alloc(1 << 20))
  // 44 bytes of header, 47,000 samples of two bytes, and one byte more that is half a sample and
  // must not count.
  truncateSync(join(root, 'raw/system.wav'), 44 + 2 * 47_000 + 1)
  await exportMeetingPlayback(root)
  // Of 48,000 frames 47,000 are left in the shorter file: the first epoch keeps its 16,000, the
  // second gets the other 31,000.
  expect((await readSession(root))!.audio).toMatchObject({
    frames: 47_000,
    epochs: [0, 1],
    segments: [{ frame_count: 16_000 }, { frame_count: 31_000 }]
  })
  // The microphone's file is cut to the same length, 94,044 bytes.
  expect([statSync(join(root, 'raw/mic.wav')).size, existsSync(`${journal}.damaged`)]).toEqual([44 + 2 * 47_000, false])
})

it.each<[string, (lines: string[]) => string[], Played?]>([
  ['invalid timing journal at line 5', (lines) => ['', ...lines.toSpliced(1, 1).with(3, '{')]],
  ['invalid timing anchor at line 1', (lines) => lines.with(0, lines[0]!.replace('start_monotonic_ns":"', '$&9'))],
  ['timing journal sample offsets are inconsistent', (lines) => lines.toSpliced(1, 1)],
  ['timing journal epoch groups are not contiguous', (lines) => lines.with(0, lines[0]!.replace('"epoch":0', '"epoch":7'))],
  ['timing journal exceeds or disagrees with WAV bounds', (lines) => lines.slice(0, -2)],
  ['audio segment metadata is inconsistent', (lines) => lines.with(0, lines[0]!.replace('"channels":2', '"channels":1'))],
  ['multi-epoch recovery requires a valid timing journal', () => []],
  [
    'timing anchors overlap or cannot define an audio gap',
    (lines) => lines,
    {
      sound: [
        [0, 2],
        [1, 3]
      ]
    }
  ]
])('says "%s" and changes nothing', async (message, edit, played) => {
  // Two epochs with a second between them and no video; the last row replaces the sound with spans
  // that overlap by a second.
  const root = await record({
    video: [],
    sound: [
      [0, 1],
      [2, 3]
    ],
    ...played
  })
  editLines(join(root, 'raw/audio-timestamps.jsonl'), edit)
  await expect(exportMeetingPlayback(root)).rejects.toThrow(`Cannot export playback: ${message}`)
  // A refusal leaves no output, and the raw files stay because no export is complete.
  expect([processed(root), await pruneRawCapture(root)]).toEqual([[], { pruned: false, reason: 'incomplete' }])
})

it('refuses a disk that it would fill, and works without hard links and over what a crash has left', async () => {
  const root = await record()
  // Drafts with a foreign token, which a new run has to clear away.
  for (const name of ['.playback-1.mp4', '.system-1.m4a']) writeFileSync(join(root, 'processed', name), 'unfinished')
  // An empty file under the final name must not pass for a finished playback.
  writeFileSync(join(root, 'processed/playback.mp4'), '')
  const makeRoom = leaveFree(2 ** 30 + 1000)
  await expect(exportMeetingPlayback(root)).rejects.toThrow('Cannot export playback: there is not enough free space on the disk')
  makeRoom()
  // Stands for a file system without hard links; the move has to manage in another way.
  vi.mocked(link).mockRejectedValue(diskError('EPERM'))
  onTestFinished(() => void vi.mocked(link).mockReset())
  expect((await watch((await exportMeetingPlayback(root)).path)).picture).toEqual(about(3))
  expect(processed(root)).toEqual(['microphone.m4a', 'playback.mp4', 'system.m4a'])
})

it('prunes only what is whole and safe on the disk', async () => {
  const root = await record()
  // Only the run for the source tracks names an `.m4a` file, so the playback itself succeeds.
  const failing = exportMeetingPlayback(root, ffmpegThat('*.m4a*', 'exit 3'))
  expect(await pruneRawCapture(root)).toEqual({ pruned: false, reason: 'export-running' })
  expect((await failing).sourceTracks!.status).toBe('failed')
  expect(await pruneRawCapture(root)).toEqual({ pruned: false, reason: 'incomplete' })
  // The script would fail if the playback were made again. That this export succeeds shows that
  // only the missing tracks were made.
  const { path } = await exportMeetingPlayback(root, ffmpegThat('*playback*', 'exit 3'))
  await failNext('sync', 'EIO')
  // The failed flush must come before anything is deleted: the next call still finds the raw files
  // and frees them.
  await expect(pruneRawCapture(root)).rejects.toThrow('EIO')
  // Two WAV files of three seconds hold 48,000 samples each, at two bytes: 192,000 bytes, before
  // any video is counted.
  expect(await pruneRawCapture(root)).toEqual({ pruned: true, freedBytes: expect.toSatisfy((bytes: number) => bytes > 4 * 48_000) })
  expect(await pruneRawCapture(root)).toEqual({ pruned: true, freedBytes: 0 })
  rmSync(path)
  // With the raw files pruned, a lost playback cannot be made again, and the message has to say
  // so.
  await expect(exportMeetingPlayback(root)).rejects.toThrow('the original capture was removed after processing')
})

it('neither reads nor writes outside the folder, and tells of a folder that is gone', async () => {
  const [root, other] = await Promise.all([record({ sound: [] }), record()])
  const manifest = (await readSession(root))!
  // The path begins with `raw/` but climbs out of the folder into the other recording. The video
  // there is real, so an export would succeed if the path were followed.
  await writeSession(root, { ...manifest, videoSegments: [{ file: `raw/../../../..${other}/raw/capture.mp4`, bytes: 1 }] })
  await expect(exportMeetingPlayback(root)).rejects.toThrow('nothing was captured')
  await writeSession(root, manifest)
  rmSync(join(root, 'processed'), { recursive: true })
  // Here the name is right but the folder is a link, which must be refused before anything is
  // written through it.
  symlinkSync(join(other, 'processed'), join(root, 'processed'))
  await expect(exportMeetingPlayback(root)).rejects.toThrow('processed directory is outside the recording layout')
  await expect(exportMeetingPlayback(join(root, 'unplugged'))).rejects.toThrow('Cannot export playback: session.json is missing or invalid')
})

it('exports the flat folder of an older build, once', async () => {
  const root = await record()
  const flat = join(root, 'raw')
  // Without `storageLayout` the `raw` folder counts as a flat session of its own.
  await writeSession(flat, { ...(await readSession(root)), storageLayout: undefined })
  // Equality without `sourceTracks`: a flat folder gets the playback alone.
  expect(await exportMeetingPlayback(flat)).toEqual({ path: join(flat, 'playback.mp4'), alignment: 'estimated' })
  await expect(exportMeetingPlayback(flat)).rejects.toThrow('Cannot export playback: playback.mp4 already exists')
})

it('gives a run half the length of the recording beyond its time, and no more', async () => {
  const [short, long] = await Promise.all([record({ seconds: 0.2 }), record()])
  // The manifest now claims an hour of sound, which allows 1,800 seconds even with a `timeoutMs`
  // of 1, while the short recording is stopped soon.
  await writeSession(long, { ...(await readSession(long)), audio: { ...(await readSession(long))!.audio, frames: 16_000 * 3600 } })
  await expect(exportMeetingPlayback(short, { ...ffmpegThat('*', 'exec sleep 60'), timeoutMs: 1 })).rejects.toThrow(
    'FFmpeg playback export timed out'
  )
  expect((await exportMeetingPlayback(long, { timeoutMs: 1 })).sourceTracks!.status).toBe('complete')
})

// The last one: nothing is exported after it.
it('ends FFmpeg when the app quits, and leaves neither a draft nor a short playback', async () => {
  const root = await record({
    video: [
      [0, 1],
      [2, 3]
    ]
  })
  // `exec` puts the sleep in the script's own process, so ending that ends the wait. The `catch`
  // is attached at once, since the failure comes before it is awaited.
  const failure = exportMeetingPlayback(root, ffmpegThat('*libx264*', 'echo begun > "${@: -1}"; exec sleep 600')).catch(String)
  // The one entry is the draft, so the export is past its checks when the app quits.
  await vi.waitFor(() => expect(processed(root)).toHaveLength(1), 30_000)
  await abandonExports()
  // The stitch was cut off by quitting, so no copy may follow in its place.
  expect([await failure, processed(root)]).toEqual([expect.stringContaining('the app is quitting'), []])
})

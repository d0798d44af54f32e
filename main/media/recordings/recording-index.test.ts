/*
 * Tests the recording index on real files in a temporary folder, with one folder per pretended
 * disk. Some tests write the index file directly to start from contents that save would refuse or
 * split, then compare what load lists with what lies on disk.
 */
import { mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { temporaryFolder } from '../test-support/temporary-folder.ts'
import { diskError } from '../test-support/troubled-disk.ts'
import { RecordingIndex } from './recording-index.ts'

// The spies call the real functions until a test makes single calls fail.
vi.mock('node:fs/promises', { spy: true })

const ANN = { orgId: 'org', userId: 'ann' }

function setUp() {
  const folder = temporaryFolder()
  const index = new RecordingIndex(join(folder, 'data'))
  // Makes the session folder with its manifest, which is what the index looks for on disk. The
  // disk "data" lies inside the index's own folder, the others outside it, and that decides what a
  // missing manifest means.
  const entry = (sessionId: string, disk = 'home') => {
    const root = join(folder, disk, `meeting-${sessionId}`, `meeting-media-${sessionId}`)
    mkdirSync(root, { recursive: true })
    writeFileSync(join(root, 'session.json'), '{}')
    return { root, sessionId, recordingId: 'r', createdAt: 'now', partial: false, meetingId: sessionId }
  }
  const listed = async (scope = ANN) => (await index.load(scope)).recordings.map(({ sessionId }) => sessionId)
  const store = (recordings: unknown[], version = 1) => {
    mkdirSync(join(folder, 'data'), { recursive: true })
    writeFileSync(index.pathFor(ANN), JSON.stringify({ version, recordings }))
  }
  return { folder, index, entry, listed, store }
}

it('keeps each account apart, and only entries that make sense', async () => {
  const { index, entry, listed, store } = setUp()
  const good = entry('good')
  // The first four fail on a relative root, a root that isn't normalized, an unknown format and a
  // null, which leaves "first".
  store([{ ...good, root: 'relative' }, { ...good, root: `${good.root}/.` }, { ...good, format: 'avi' }, null, entry('first')])
  expect(await index.save(ANN, { ...good, partial: true, videoBytes: 0 })).toEqual(new Error('invalid recording index entry'))
  // Started together, the saves still run in order. The second save of "good" replaces the first
  // and moves it behind "last".
  await Promise.all([
    index.save(ANN, good),
    index.save(ANN, entry('last')),
    index.save(ANN, { ...good, videoBytes: 5, status: 'recording' })
  ])
  expect([await listed(), await listed({ ...ANN, userId: 'bob' })]).toEqual([['first', 'last', 'good'], []])
  // The status given to save isn't written.
  expect(readFileSync(index.pathFor(ANN), 'utf8')).toContain('"partial":false,"videoBytes":5,"meetingId":"good"}]}')
})

it('holds 200 in its file, and still lists and removes the older ones', async () => {
  const { index, entry, listed, store } = setUp()
  const ids = Array.from({ length: 202 }, (_, number) => `s${number}`)
  // The file starts with 201, one over the limit. After s201 is saved it holds s2 to s201, while
  // s0 and s1 move to the older file, which load lists first.
  store(ids.slice(0, 201).map((id) => entry(id)))
  await index.save(ANN, entry('s201'))
  expect((JSON.parse(readFileSync(index.pathFor(ANN), 'utf8')) as { recordings: unknown[] }).recordings).toHaveLength(200)
  expect(await listed()).toEqual(ids)
  await index.remove(ANN, new Set(['s0']))
  expect(await listed()).toEqual(ids.slice(1))
})

it('hides what is on an unplugged disk until it is back, and forgets what was deleted by hand', async () => {
  const { folder, index, entry, listed, store } = setUp()
  store([entry('away', 'stick'), entry('deleted', 'data'), entry('here')])
  renameSync(join(folder, 'stick'), join(folder, 'pocket'))
  // The next recording makes the chosen folder anew, or another disk has got its letter.
  entry('stranger', 'stick')
  rmSync(join(folder, 'data/meeting-deleted'), { recursive: true })
  await index.save(ANN, entry('new'))
  expect(await listed()).toEqual(['here', 'new'])
  rmSync(join(folder, 'stick'), { recursive: true })
  renameSync(join(folder, 'pocket'), join(folder, 'stick'))
  // The folder is back, but the save above has already removed its entry, so it stays unlisted.
  // "away" was only moved to the older file and returns with its disk.
  entry('deleted', 'data')
  expect(await listed()).toEqual(['away', 'here', 'new'])
})

it('sets a damaged file aside, but not one that only could not be read', async () => {
  const { folder, index, entry, listed, store } = setUp()
  store([entry('kept')])
  // The older file is read first and may be absent. The second failure hits the recent file, so
  // save must stop before it writes.
  vi.mocked(readFile).mockRejectedValueOnce(diskError('ENOENT')).mockRejectedValueOnce(diskError('EMFILE'))
  expect((await index.save(ANN, entry('new')))?.message).toBe('recording index is unreadable')
  expect(await listed()).toEqual(['kept'])
  // Another version counts as malformed. The file is renamed, so the next load finds none and
  // reports no error.
  store([entry('kept')], 2)
  expect((await index.load(ANN)).error?.message).toContain('damaged and preserved for recovery')
  expect([readdirSync(join(folder, 'data')), await index.load(ANN)]).toEqual([[expect.stringMatching(/\.corrupt$/)], { recordings: [] }])
})

/*
 * Runs the settings store on real files: values under dotted keys, saves in the background, long
 * texts in files of their own, damaged documents and a process killed while it writes. Most tests
 * follow one path: set values, wait for `whenSaved`, then open a second store on the same path and
 * compare what it reads, since only that shows what reached the disk. Problems that the store does
 * not throw are caught through `onProblem`. Files are also looked at directly, by name, mode and
 * inode, to tell what was written and what was left alone.
 */
import { once } from 'node:events'
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, renameSync, rmSync, statSync, watch, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { buildSync } from 'esbuild'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { forkUtilityProcess } from '../utility-process/utility-process.ts'
import { flushSettingsStores, openSettingsStore, SettingsStore, type SettingsStoreOptions } from './settings-store.ts'

// A busy disk takes its time to confirm what it has.

let parent: string
/**
 * Its folder does not exist yet when a test starts, so the first save has to make it.
 */
let path: string

beforeEach(() => {
  parent = mkdtempSync(join(tmpdir(), 'settings-store-'))
  path = join(parent, 'user data', 'settings.json')
})
afterEach(async () => {
  // Saves still under way would write into the folder while it is being removed. Some stores
  // cannot save at all, so a failure is let pass here. `splice(0)` also empties the list for the
  // next test.
  await Promise.allSettled(stores.splice(0).map((store) => store.whenSaved()))
  rmSync(parent, { recursive: true })
})

const stores: SettingsStore[] = []

/** The file as the next start of the app finds it. */
function reopen(options: SettingsStoreOptions = {}): SettingsStore {
  const store = new SettingsStore(path, options)
  stores.push(store)
  return store
}

/**
 * At 100,000 characters for one letter this is well above the limit of 16 * 1024, so it gets a
 * file of its own. The same letter gives the same file name.
 */
const longText = (letter: string): string => letter.repeat(100_000)
const longTextFiles = (): string[] => (existsSync(`${path}.texts`) ? readdirSync(`${path}.texts`) : [])

describe('values', () => {
  it('lie under dotted keys and survive a restart', async () => {
    const store = reopen()
    store.set('auth.userId', 'u1')
    store.set('auth.orgId', 'o1')
    store.set('preferences', { notifications: { sound: false }, icon: null })
    expect(store.get('auth')).toEqual({ userId: 'u1', orgId: 'o1' })
    expect(store.get('preferences.notifications.sound')).toBe(false)
    store.delete('auth.userId')
    store.set('preferences.icon', 'violet')
    await store.whenSaved()

    const next = reopen()
    expect(next.get('auth')).toEqual({ orgId: 'o1' })
    expect(next.get('preferences')).toEqual({ notifications: { sound: false }, icon: 'violet' })
    next.delete('auth')
    expect([next.has('auth.orgId'), next.get('auth.orgId'), next.has('preferences.icon')]).toEqual([false, undefined, true])
  })

  it('fall back to defaults, which are never stored', async () => {
    const store = reopen({ defaults: { devMode: false, update: { channel: 'latest' } } })
    expect([store.get('devMode'), store.get('update.channel'), store.has('devMode')]).toEqual([false, 'latest', false])
    // A stored null counts as a value and hides the default; only a missing key falls back to it.
    store.set('devMode', null)
    expect(store.get('devMode')).toBeNull()
    await store.whenSaved()
    expect(JSON.parse(readFileSync(path, 'utf8'))).toEqual({ devMode: null })
  })

  it('cannot be changed from outside', () => {
    const store = reopen()
    const draft = { title: 'Call', tags: ['a'] }
    store.set('draft', draft)
    // The store has to copy in both directions: this changes the object that was handed in, the
    // next line the one that was handed out.
    draft.tags.push('b')
    ;(store.get('draft') as typeof draft).tags.push('c')
    expect(store.get('draft')).toEqual({ title: 'Call', tags: ['a'] })
  })

  // The ids are names that objects inherit, pieces of paths, the empty string and the start of a
  // long text's reference. None may reach a prototype, lead to a file elsewhere or be read as a
  // reference.
  it.each(['__proto__', 'constructor', 'toString', 'a/../../b', 'C:\\x', '', '..', 'long-text:x'])(
    'take the foreign id %j as a plain name',
    async (id) => {
      const store = reopen()
      expect(store.get(`drafts.${id}`)).toBeUndefined()
      store.set(`drafts.${id}`, { polluted: longText('p') })
      store.set(`drafts.${id}.more`, 1)
      await store.whenSaved()

      expect({}).not.toHaveProperty('polluted')
      expect(reopen().get(`drafts.${id}`)).toEqual({ polluted: longText('p'), more: 1 })
      expect(readdirSync(parent)).toEqual(['user data'])
      store.delete(`drafts.${id}`)
      expect(store.has(`drafts.${id}`)).toBe(false)
    }
  )
})

describe('saving', () => {
  it('writes a burst at once, with the last value, for this user alone', async () => {
    const store = reopen()
    for (let count = 1; count <= 1000; count++) store.set('count', count)
    // `set` only changes the value in memory, so the thousand calls of this loop leave no file
    // behind before the first wait.
    expect(existsSync(path)).toBe(false)
    await store.whenSaved()
    // A save puts a new file in place by a rename, so a second write would show as another inode
    // even if the content were the same.
    const { ino } = statSync(path)
    expect(reopen().get('count')).toBe(1000)
    expect(statSync(path).mode & 0o777).toBe(0o600)
    expect(statSync(join(parent, 'user data')).mode & 0o777).toBe(0o700)

    // Nothing changes, so nothing is written.
    store.delete('missing')
    await store.whenSaved()
    expect(statSync(path).ino).toBe(ino)
  })

  it('keeps what is set while a save runs', async () => {
    const store = reopen()
    const saves: Promise<void>[] = []
    for (let count = 1; count <= 60; count++) {
      store.set(`item${count % 7}`, { count, text: longText(String(count % 5)) })
      const save = store
        .whenSaved()
        .then(() => expect((reopen().get(`item${count % 7}`) as { count: number }).count).toBeGreaterThanOrEqual(count))
      saves.push(save)
      // Pauses of 0 to 3 ms let the next change fall before, into or after a running save.
      await pause(count % 4)
    }
    await Promise.all(saves)
    // The last seven rounds touch each of the seven items once: 54 % 7 is 5, 55 % 7 is 6, 56 % 7
    // is 0, and so on up to 60 % 7, which is 4.
    for (let count = 54; count <= 60; count++)
      expect(reopen().get(`item${count % 7}`)).toEqual({ count, text: longText(String(count % 5)) })
    // Seven items share five texts, since `count % 5` runs from 0 to 4, and equal texts share one
    // file.
    expect(longTextFiles()).toHaveLength(5)
  })

  it('says why a value could not be written, and writes it once it can', async () => {
    // A file in the place of the folder stops even the superuser.
    writeFileSync(join(parent, 'user data'), '')
    const onProblem = vi.fn<(message: string, error: unknown) => void>()
    const store = reopen({ onProblem })
    store.set('name', 'Ann')
    await expect(store.whenSaved()).rejects.toThrow(/EEXIST|ENOTDIR/)
    expect(onProblem).toHaveBeenCalledWith(`The settings could not be written to ${path}`, expect.any(Error))
    expect(store.get('name')).toBe('Ann')

    rmSync(join(parent, 'user data'))
    // Nothing is set again: the failed save left the value waiting, and asking once more is enough
    // to write it.
    await store.whenSaved()
    expect(reopen().get('name')).toBe('Ann')
  })

  it('has one store for each file and flushes them all', async () => {
    const store = openSettingsStore(path)
    const other = openSettingsStore(join(parent, 'other.json'))
    // The path is brought to its plain form before stores are compared. Two stores on one file
    // would overwrite each other's values.
    expect(openSettingsStore(join(parent, 'x', '..', 'user data', 'settings.json'))).toBe(store)
    store.set('a', 1)
    other.set('b', 2)
    await flushSettingsStores()
    expect(reopen().get('a')).toBe(1)
    expect(JSON.parse(readFileSync(join(parent, 'other.json'), 'utf8'))).toEqual({ b: 2 })
  })
})

describe('long texts', () => {
  it('stay out of the document, are written once, and go when nothing needs them', async () => {
    const store = reopen()
    // The index in front makes each text differ; otherwise all 200 drafts would share one file.
    const drafts = Array.from({ length: 200 }, (_, index) => ({ draftId: `d${index}`, state: `${index}${longText('s')}` }))
    store.set('notes.drafts', drafts)
    await store.whenSaved()
    expect(longTextFiles()).toHaveLength(200)
    // A reference takes 10 + 64 = 74 characters, so 200 of them need 14,800, while the texts
    // themselves come to 20 million.
    expect(statSync(path).size).toBeLessThan(50_000)
    expect(reopen().get('notes.drafts')).toEqual(drafts)

    const before = new Map(longTextFiles().map((name) => [name, statSync(join(`${path}.texts`, name)).ino]))
    store.set('notes.drafts', [...drafts.slice(1), { draftId: 'd0', state: longText('new') }])
    await store.whenSaved()
    // A file that was written again has another inode, and a new name has none in the map. Only
    // the text of `d0` may show up here.
    expect(longTextFiles().filter((name) => before.get(name) !== statSync(join(`${path}.texts`, name)).ino)).toHaveLength(1)
    expect(longTextFiles()).toHaveLength(200)

    store.delete('notes')
    await store.whenSaved()
    expect(longTextFiles()).toEqual([])
  })

  it('are neither read nor written for a change elsewhere in their list', async () => {
    const store = reopen()
    store.set('drafts', [
      { id: 1, state: longText('a') },
      { id: 2, state: longText('b') }
    ])
    await store.whenSaved()
    const hidden = longTextFiles().map((name) => join(`${path}.texts`, name))
    // With the files out of reach, reading a text would fail and be reported. The ending also
    // keeps them from being taken for the store's own files, so they are not removed as unused.
    for (const file of hidden) renameSync(file, `${file}.away`)

    const onProblem = vi.fn<(message: string, error: unknown) => void>()
    const next = reopen({ onProblem })
    next.changeEntries('drafts', (drafts) => [...(drafts as object[]).slice(1), { id: 3, state: longText('c') }])
    expect(next.getPart('drafts', (drafts) => (drafts as { id: number }[]).find(({ id }) => id === 3))).toEqual({
      id: 3,
      state: longText('c')
    })
    await next.whenSaved()
    expect(onProblem).not.toHaveBeenCalled()
    for (const file of hidden) renameSync(`${file}.away`, file)
    expect(reopen().get('drafts')).toEqual([
      { id: 2, state: longText('b') },
      { id: 3, state: longText('c') }
    ])
  })

  it('are not handed to a short text that names their file', async () => {
    const store = reopen()
    store.set('mine', longText('secret'))
    await store.whenSaved()
    const reference = (JSON.parse(readFileSync(path, 'utf8')) as { mine: string }).mine
    // The value looks just like a reference. It has to come back as the text it is, not as the
    // long text whose file it names.
    store.set('theirs', reference)
    await store.whenSaved()
    expect(reopen().get('theirs')).toBe(reference)
    expect(reopen().get('mine')).toBe(longText('secret'))
  })

  it('are reported when their file is damaged, and the rest of the value stays', async () => {
    const store = reopen()
    store.set('draft', { title: 'Call', state: longText('s') })
    await store.whenSaved()
    writeFileSync(join(`${path}.texts`, longTextFiles()[0]!), 'damaged')
    const onProblem = vi.fn<(message: string, error: unknown) => void>()
    const next = reopen({ onProblem })
    expect(next.get('draft')).toEqual({ title: 'Call' })
    expect(onProblem).toHaveBeenCalledWith('A text of the setting "draft" is lost', expect.any(Error))

    // The text has the same hash and so the same file name as the damaged one. The failed read
    // above made the store forget that file; without that it would count as present and never be
    // written again.
    next.set('draft', { title: 'Call', state: longText('s') })
    await next.whenSaved()
    expect(reopen().get('draft')).toEqual({ title: 'Call', state: longText('s') })
  })
})

describe('a damaged file', () => {
  // An empty file, one that was cut off, valid JSON that is not an object, and bytes that are no
  // JSON at all.
  it.each(['', '{"auth": {"token": "x"', '[1]', '\0\0\0'])('is kept under another name with its long texts: %j', async (content) => {
    const old = reopen()
    old.set('draft', longText('d'))
    await old.whenSaved()
    const [text] = longTextFiles()
    writeFileSync(path, content)

    const onProblem = vi.fn<(message: string, error: unknown) => void>()
    const store = reopen({ onProblem })
    expect(onProblem).toHaveBeenCalledOnce()
    expect(store.get('draft')).toBeUndefined()
    store.set('fresh', true)
    await store.whenSaved()
    expect(reopen().get('fresh')).toBe(true)

    const folder = join(parent, 'user data')
    // The end of the pattern matters: the folder with the long texts has the same name followed by
    // `.texts` and must not be found here.
    const kept = readdirSync(folder).find((name) => /damaged-\d+$/.test(name))
    expect(readFileSync(join(folder, kept!), 'utf8')).toBe(content)
    // The long texts move along with the document. Left in place, they would be removed as unused,
    // because the fresh document does not refer to them.
    expect(readdirSync(join(folder, `${kept}.texts`))).toEqual([text])
    expect(onProblem).toHaveBeenCalledOnce()
  })

  it('is left alone when it cannot be moved', async () => {
    mkdirSync(join(parent, 'user data'))
    // The longest name a file can have leaves no room for another ending.
    const longPath = join(parent, 'user data', `${'n'.repeat(250)}.json`)
    writeFileSync(longPath, 'damaged')
    const store = new SettingsStore(longPath, {})
    store.set('a', 1)
    // The store works on in memory but refuses to save, as a save would replace the only copy of
    // the old content.
    await expect(store.whenSaved()).rejects.toThrow('can neither be read nor renamed')
    expect(readFileSync(longPath, 'utf8')).toBe('damaged')
  })
})

it('has a whole document after a kill in the middle of a save, and all that was reported as saved', async () => {
  const script = join(parent, 'write.mjs')
  // The ballast is 500 texts of 10,000 characters, each below the limit for long texts, so about 5
  // MB stay in the document and make a save last. `count` and `draft` are set without a wait
  // between them and so belong to the same save. A count is posted only once it is saved.
  const contents = `import { parentPort } from '../utility-process/parent-port.ts'
    import { openSettingsStore } from './settings-store.ts'
    const store = openSettingsStore(process.argv[2])
    store.set('ballast', Array(500).fill('b'.repeat(10_000)))
    for (let count = (store.get('count') ?? 0) + 1; ; count++) {
      store.set('count', count)
      store.set('draft', { count, state: String(count).repeat(200_000) })
      await store.whenSaved()
      parentPort.postMessage(count)
    }`
  buildSync({ stdin: { contents, resolveDir: import.meta.dirname }, outfile: script, bundle: true, platform: 'node', format: 'esm' })

  for (let round = 0; round < 4; round++) {
    const writer = forkUtilityProcess(script, [path], { serviceName: 'settings-writer' })
    let saved = 0
    writer.on('message', (count) => (saved = count as number))
    // After this message the first save is complete, so the folder exists and can be watched.
    await once(writer, 'message')
    // The first sign of the next save; writing all of it takes longer.
    const folder = watch(dirname(path))
    await once(folder, 'change')
    // Waits of 0, 2, 4 and 6 ms let the kill hit different steps of the save.
    await pause(round * 2)
    process.kill(writer.pid!, 'SIGKILL')
    folder.close()
    await once(writer, 'exit')

    const store = reopen()
    const count = store.get('count') as number
    // The kill may fall after the document is in place but before its count is posted, so the file
    // can be ahead of `saved`, never behind it.
    expect(count).toBeGreaterThanOrEqual(saved)
    expect(store.get('draft')).toEqual({ count, state: String(count).repeat(200_000) })
  }

  const store = reopen()
  store.set('done', true)
  await store.whenSaved()
  // Drafts and texts that the kills left behind are gone after one ordinary save; only the text of
  // the current `draft` remains.
  expect(longTextFiles()).toHaveLength(1)
})

/*
 * Runs the update client against a local release server and real folders, from the check of a feed
 * to the replaced app. The server is shared and emptied before each test, while the app folder is
 * new each time. Downloads go on after `check` has answered, so the tests wait for the client's
 * events, and subscribe to them before or together with the call that sets them off.
 */
import { generateKeyPairSync } from 'node:crypto'
import { once } from 'node:events'
import { existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { afterAll, beforeEach, expect, it, vi } from 'vitest'
import type { Release } from './release-feed.ts'
import { newAppFolder, packApp, startReleaseServer } from './test-support/release-server.ts'
import { UpdateClient, type UpdateClientOptions } from './update-client.ts'

const server = await startReleaseServer()
afterAll(server.close)

let folder: string
const installed = (): string => readFileSync(join(folder, 'main', 'main.js'), 'utf8')
const filesAround = () => readdirSync(dirname(folder), { recursive: true, encoding: 'utf8' }).sort()
/**
 * The server object supplies `feedUrl` and `publicKey`; options given by a test come last and win.
 */
const newClient = (options: Partial<UpdateClientOptions> = {}) =>
  new UpdateClient({ ...server, feedChannel: 'latest', takesPrereleases: false, version: '1.9.0', folder, ...options })

beforeEach(() => {
  folder = newAppFolder('1.9.0')
  server.files.clear()
  // Emptied in place, because the server keeps pushing to this same array.
  server.requested.length = 0
})

it('downloads a newer release once, however often it checks, and installs it only when told', async () => {
  server.publish('1.10.0')
  const client = newClient()
  const onProgress = vi.fn()
  const downloaded = once(client.on('progress', onProgress), 'downloaded')
  // Both checks name the version, yet the second starts no download of its own while the first is
  // under way.
  expect(await Promise.all([client.check(), client.check()])).toEqual(['1.10.0', '1.10.0'])
  expect(await downloaded).toEqual([{ version: '1.10.0' }])
  // The release with this hash is already there, so the client announces it again without fetching
  // the package.
  await Promise.all([once(client, 'downloaded'), client.check()])
  expect(server.requested.filter((name) => name.endsWith('.tar.gz'))).toHaveLength(1)
  expect(onProgress).toHaveBeenLastCalledWith(expect.objectContaining({ percent: 100 }))
  expect(installed()).toBe('1.9.0')
  // The app may have been unpacked among the user's own files.
  writeFileSync(join(folder, 'contract.pdf'), '')
  // The package brings "main", which is exchanged as a whole, so this file goes with the old one.
  // "contract.pdf" has no counterpart in the package and stays.
  writeFileSync(join(folder, 'main', 'former.js'), '')
  await client.install()
  expect(installed()).toBe('1.10.0')
  expect(filesAround()).toEqual(['app', 'app/contract.pdf', 'app/main', 'app/main/main.js'])
})

it('is offered neither its own version, an older one, nor a prerelease unless it takes them', async () => {
  // The canary is newer than 1.9.0 by version order, so it is turned down for being a prerelease
  // alone.
  for (const version of ['1.9.0', '1.8.9', '2.0.0-canary.1']) {
    server.publish(version)
    expect(await newClient().check()).toBeUndefined()
  }
  server.publish('2.0.0-canary.2', { channel: 'canary' })
  const client = newClient({ feedChannel: 'canary', takesPrereleases: true })
  expect(await Promise.all([client.check(), once(client, 'downloaded')])).toContain('2.0.0-canary.2')
})

const packageOf = ({ url }: Release) => server.files.get(url) as Buffer

/** Rightly signed, with one more file, which is to land at `path`. "link" leads to the folder around the app. */
const publishWithFileAt = (path: string) =>
  server.publish('2.0.0', {
    // `-P` keeps "/" and ".." in the names that the transform makes up. The second `-C` counts
    // from the first, and so finds the stowaway beside the source folder. The link is packed
    // earlier, so it is already in place when a file is to be unpacked through it.
    pack(source) {
      symlinkSync(dirname(folder), join(source, 'link'))
      writeFileSync(join(source, '..', 'stowaway'), '')
      return packApp(source, '-P', `--transform=s|^stowaway$|${path}|`, '-C', '..', 'stowaway')
    }
  })

// Each row has a name, a way to spoil a good release and a part of the expected message. The
// faults are chosen to reach different checks: the forged package keeps its size, so only the hash
// gives it away, and the endless feed is valid JSON padded with spaces, so only the limit of 1 MiB
// stops it.
it.each<[string, (release: Release) => unknown, string]>([
  ['signed by somebody else', () => server.publish('2.0.0', { key: generateKeyPairSync('ed25519').privateKey }), 'signature'],
  [
    'an old one under a new number',
    () => server.files.set('latest.json', JSON.stringify({ ...server.publish('1.0.0'), version: '2.0.0' })),
    'signature'
  ],
  ['forged', (release) => server.files.set(release.url, packageOf(release).fill(1, 40, 50)), 'hash'],
  ['cut off', (release) => server.files.set(release.url, packageOf(release).subarray(0, 50)), 'cut off'],
  ['too long', (release) => server.files.set(release.url, Buffer.alloc(release.size + 1)), 'larger'],
  ['missing', ({ url }) => server.files.delete(url), '404'],
  ['reaching upwards', () => publishWithFileAt('../../stowaway'), 'unpacked'],
  ['reaching out through a link', () => publishWithFileAt('link/stowaway'), 'unpacked'],
  ['no archive', () => server.publish('2.0.0', { pack: () => Buffer.from('text') }), 'unpacked'],
  ['not the app', () => server.publish('2.0.0', { pack: (source) => packApp(join(source, 'main')) }), 'does not hold'],
  [
    'named by a feed without end',
    (release) => server.files.set('latest.json', JSON.stringify(release).padEnd(5_000_000)),
    'cannot be read'
  ],
  ['named by no feed', () => server.files.set('latest.json', '<html>'), 'cannot be read']
])('neither keeps nor installs a package that is %s', async (_how, spoil, message) => {
  spoil(server.publish('2.0.0'))
  const onDownloaded = vi.fn()
  const client = newClient().on('downloaded', onDownloaded)
  // A bad feed or signature makes `check` reject as well as emit, while a bad package is told by
  // the event alone. Swallowing the rejection lets one line serve both.
  const [[error]] = await Promise.all([once(client, 'error'), client.check().catch(() => {})])
  expect(String(error)).toContain(message)
  await client.install()
  expect(onDownloaded).not.toHaveBeenCalled()
  expect(installed()).toBe('1.9.0')
  // The client clears its download folder before it emits the error, so nothing of it may show
  // here.
  expect(filesAround()).toEqual(['app', 'app/main', 'app/main/main.js'])
})

it('still installs what it has, though the download of something newer fails', async () => {
  server.publish('1.10.0')
  const client = newClient()
  await Promise.all([once(client, 'downloaded'), client.check()])
  // The feed now names 1.11.0, whose package answers 404. That attempt works in a folder apart
  // from the one where 1.10.0 waits.
  server.files.delete(server.publish('1.11.0').url)
  await Promise.all([once(client, 'error'), client.check()])
  await client.install()
  expect(installed()).toBe('1.10.0')
  expect(filesAround()).toEqual(['app', 'app/main', 'app/main/main.js'])
})

it('keeps a file with an absolute path inside the app', async () => {
  const outside = join(dirname(folder), 'stowaway')
  // Unpacking without `-P` strips the leading slash, so this download succeeds, and the file lands
  // below the app's folder instead of at `outside`.
  publishWithFileAt(outside)
  const client = newClient()
  await Promise.all([once(client, 'downloaded'), client.check()])
  await client.install()
  expect(existsSync(outside)).toBe(false)
})

it('leaves the app whole when installing fails half-way', async () => {
  server.publish('2.0.0', { pack: (source) => (writeFileSync(join(source, 'tray.ico'), ''), packApp(source)) })
  const client = newClient()
  await Promise.all([once(client, 'downloaded'), client.check()])
  // A file cannot be moved to where a folder is.
  writeFileSync(join(folder, 'tray.ico'), '')
  // This has to follow the download, which clears ".update" before it moves the new version there.
  // The old "tray.ico" then cannot be set aside, and the moves already made are undone.
  mkdirSync(join(folder, '.update', 'former', 'tray.ico'), { recursive: true })
  await expect(client.install()).rejects.toThrow('EISDIR')
  expect(installed()).toBe('1.9.0')
})

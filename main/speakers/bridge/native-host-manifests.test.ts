/*
 * Installs manifests into a temporary folder that stands in for the browsers' support folders, and
 * checks which files are written, kept or left alone.
 */
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { allowedOriginsFrom, installNativeHostManifests } from './native-host-manifests.ts'

vi.mock('../../core/log/main-log.ts')
// Spying keeps the real file functions at work, but lets a test replace a single call.
vi.mock('node:fs', { spy: true })

const id = 'abcdefghijklmnop'.repeat(2)

it('allows only what can be an extension’s id', () => {
  // The rejected entries are too short, empty, in upper case, or contain a letter after p.
  expect(allowedOriginsFrom(`abc,, ${id} ,${id.toUpperCase()},q${id.slice(1)}`)).toEqual([`chrome-extension://${id}/`])
})

it('writes for the browsers that are there, whole or not at all, and leaves other apps’ files alone', () => {
  const folder = mkdtempSync(join(tmpdir(), 'manifests-'))
  const manifestOf = (browser: string) => join(folder, browser, 'NativeMessagingHosts', 'com.kiroa.host.json')
  const [ours, theirs] = [['Google/Chrome', 'Arc/User Data'].map(manifestOf), ['Chromium', 'Vivaldi'].map(manifestOf)]
  for (const path of [...ours, ...theirs]) mkdirSync(dirname(path), { recursive: true })
  // A manifest with another name and one that can't be parsed must both be taken for another
  // app's.
  writeFileSync(theirs[0]!, '{"name":"other"}')
  writeFileSync(theirs[1]!, '{')
  const recordFile = join(folder, 'record.json')
  const install = {
    applicationSupportDir: folder,
    hostName: 'com.kiroa.host',
    hostBinaryPath: process.execPath,
    allowedOrigins: ['origin'],
    recordFile
  }
  expect(installNativeHostManifests({ ...install, allowedOrigins: [] })).toEqual([])
  expect(installNativeHostManifests({ ...install, hostBinaryPath: '/nowhere' })).toEqual([])
  expect(installNativeHostManifests(install)).toEqual(ours)

  // The first write breaks off halfway, as on a full disk. The nested call is the real function
  // again, because the replacement holds for one call. Chrome then drops out of the answer, but
  // its earlier manifest stays whole and its path stays in the record.
  vi.mocked(writeFileSync).mockImplementationOnce((path) => {
    writeFileSync(path, '{"na')
    throw new Error('disk full')
  })
  expect(installNativeHostManifests(install)).toEqual([ours[1]])
  expect(JSON.parse(readFileSync(ours[0]!, 'utf8'))).toMatchObject({ path: process.execPath, type: 'stdio', allowed_origins: ['origin'] })
  expect(JSON.parse(readFileSync(recordFile, 'utf8'))).toEqual(ours)
  expect(theirs.map((path) => readFileSync(path, 'utf8'))).toEqual(['{"name":"other"}', '{'])
})

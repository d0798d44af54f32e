/*
 * Builds tiny app packages, signs them and serves them with their feeds over HTTP, so that update
 * code can run against real downloads. `publish` packs a new folder, derives size and hash from
 * the packed bytes, signs them with the version and stores package and feed in `files`. The server
 * reads that map at each request, so a change made after publishing takes effect at once.
 */
import { execFileSync } from 'node:child_process'
import { createHash, generateKeyPairSync, sign } from 'node:crypto'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { signedText, type Release } from '../release-feed.ts'

/** The folder of an app that is nothing but this script. */
export function newAppFolder(script: string): string {
  // The app gets a temporary folder around it that is its own, so a test can list what lands
  // beside the app.
  const folder = join(mkdtempSync(join(tmpdir(), 'kiroa-release-')), 'app')
  mkdirSync(join(folder, 'main'), { recursive: true })
  writeFileSync(join(folder, 'main', 'main.js'), script)
  return folder
}

/**
 * Further arguments follow the ".", so they can add members from elsewhere after those of the
 * folder.
 */
export function packApp(folder: string, ...tarArguments: string[]): Buffer {
  return execFileSync('tar', ['-czf', '-', '-C', folder, '.', ...tarArguments])
}

/** Release feeds on localhost. A test spoils what it likes in `files`. */
export async function startReleaseServer() {
  const { publicKey, privateKey } = generateKeyPairSync('ed25519')
  const files = new Map<string, Buffer | string>()
  const requested: string[] = []
  const server = createServer(({ url = '' }, response) => {
    const name = url.replace('/releases/', '')
    requested.push(name)
    response.writeHead(files.has(name) ? 200 : 404).end(files.get(name))
  })
  // Port 0 lets the system choose a free one, which `address()` can tell only once the server
  // listens.
  await once(server.listen(0, '127.0.0.1'), 'listening')
  return {
    feedUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}/releases`,
    publicKey: publicKey.export({ format: 'der', type: 'spki' }).toString('base64'),
    files,
    requested,
    close: () => void server.close(),
    // The script defaults to the version, so reading "main.js" tells which version is installed.
    publish(version: string, { channel = 'latest', script = version, key = privateKey, pack = packApp } = {}): Release {
      const bytes = pack(newAppFolder(script))
      const named = { version, size: bytes.length, sha512: createHash('sha512').update(bytes).digest('hex') }
      const release = { ...named, url: `${version}.tar.gz`, signature: sign(null, signedText(named), key).toString('base64') }
      files.set(release.url, bytes).set(`${channel}.json`, JSON.stringify(release))
      return release
    }
  }
}

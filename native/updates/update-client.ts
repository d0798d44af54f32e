import { EventEmitter } from 'node:events'
import isNewer from 'semver/functions/gt.js'
import prereleaseOf from 'semver/functions/prerelease.js'
import { downloadPackage, type DownloadProgress } from './download-package.ts'
import { Installation } from './installation.ts'
import { isSignedBy, readFeed, type Release } from './release-feed.ts'

export interface UpdateClientOptions {
  /** The folder on the web that holds the feeds, and the key by which their releases are signed. */
  feedUrl: string | undefined
  publicKey: string | undefined
  feedChannel: 'latest' | 'canary'
  takesPrereleases: boolean
  /** Of the running app. */
  version: string
  folder: string
}

export interface UpdateClientEvents {
  checking: []
  available: [update: { version: string; releaseNotes: string | null }]
  'not-available': []
  progress: [progress: DownloadProgress]
  /** Signature and hash hold, and it lies ready to be installed. */
  downloaded: [update: { version: string }]
  error: [error: unknown]
}

/** Follows a release feed, and downloads by itself what is newer than the running app. */
export class UpdateClient extends EventEmitter<UpdateClientEvents> {
  readonly #options: UpdateClientOptions
  readonly #installation: Installation
  #isDownloading = false
  #downloaded: Release | undefined

  constructor(options: UpdateClientOptions) {
    super()
    this.#options = options
    this.#installation = new Installation(options.folder)
  }

  /** Answers the version that is offered, if there is one, as its download begins. */
  async check(): Promise<string | undefined> {
    this.emit('checking')
    try {
      const release = await this.#findRelease()
      if (!release) return void this.emit('not-available')
      this.emit('available', { version: release.version, releaseNotes: release.releaseNotes ?? null })
      this.#download(release).catch((error: unknown) => this.emit('error', error))
      return release.version
    } catch (error) {
      this.emit('error', error)
      throw error
    }
  }

  /** Puts what was downloaded, if anything, in the place of the app, which has to end right afterwards. It is tried once. */
  async install(): Promise<void> {
    if (!this.#downloaded) return
    this.#downloaded = undefined
    await this.#installation.replace()
  }

  async #findRelease(): Promise<Release | undefined> {
    const { feedUrl, publicKey, feedChannel, takesPrereleases, version } = this.#options
    if (!feedUrl || !publicKey) throw new Error('This build has no release feed.')
    const release = await readFeed(feedUrl, feedChannel)
    if (!isSignedBy(publicKey, release)) throw new Error('The release does not carry a valid signature.')
    return isNewer(release.version, version) && (takesPrereleases || !prereleaseOf(release.version)) ? release : undefined
  }

  async #download(release: Release): Promise<void> {
    if (this.#isDownloading) return
    if (this.#downloaded?.sha512 !== release.sha512) {
      this.#isDownloading = true
      await this.#installation
        .prepare((path) => downloadPackage(release, path, (progress) => this.emit('progress', progress)))
        .finally(() => (this.#isDownloading = false))
      this.#downloaded = release
    }
    this.emit('downloaded', { version: release.version })
  }
}

import { existsSync, readFileSync } from 'node:fs'
import type {
  AppSnapshot,
  AxNode,
  BrowserWindow,
  MeetingAxModule,
  SnapshotFailure,
  SnapshotOptions,
  WebAreaOptions,
  WebAreaSnapshot
} from './meeting-ax-module.ts'

/** The apps that are running, by their bundle ids: the windows of a meeting app, or those of a browser with their pages. */
export type PlayedApps = Record<string, { appVersion?: string; windows?: AxNode[]; browserWindows?: BrowserWindow[] }>

/**
 * Plays the accessibility module of macOS from a JSON file of `PlayedApps`, which is read anew at every look: whoever replaces the
 * file changes what the apps show. It keeps the limits on a tree's size; no time passes that a time budget could cut short.
 */
export class StandInMeetingAx implements MeetingAxModule {
  readonly #file: string | undefined
  readonly #armed = new Set<string>()

  constructor(file: string | undefined) {
    this.#file = file
  }

  isSupported(): boolean {
    return true
  }

  snapshotApp(bundleId: string, options: SnapshotOptions): AppSnapshot | SnapshotFailure {
    const app = this.#apps()[bundleId]
    if (!app) return { ok: false, reason: 'not-running' }
    const walk = new BoundedWalk(options)
    const windows = walk.copy(app.windows ?? [])
    return { ok: true, windows, appVersion: app.appVersion, truncated: walk.truncated }
  }

  snapshotWebAreas(bundleIds: readonly string[], options: WebAreaOptions): WebAreaSnapshot | SnapshotFailure {
    const apps = this.#apps()
    const walk = new BoundedWalk(options)
    const hosts = bundleIds.flatMap((bundleId) => {
      const app = apps[bundleId]
      if (!app) return []
      const showsPages = options.findWebAreas !== false && this.#armed.has(bundleId)
      const windows = (app.browserWindows ?? []).map((window) => ({
        ...window,
        webAreas: showsPages ? pagesOf(window, options, walk) : []
      }))
      return { bundleId, pid: Object.keys(apps).indexOf(bundleId) + 1, appVersion: app.appVersion, windows }
    })
    if (hosts.length === 0) return { ok: false, reason: 'not-running', windowIdUnavailable: 0 }
    return { ok: true, hosts, truncated: walk.truncated, windowIdUnavailable: 0 }
  }

  armEnhancedUserInterface(bundleId: string): { wrote: boolean } {
    return this.armAccessibility(bundleId)
  }

  armAccessibility(bundleId: string): { wrote: boolean } {
    const wrote = !this.#armed.has(bundleId)
    this.#armed.add(bundleId)
    return { wrote }
  }

  restoreAccessibility(bundleId: string): { wrote: boolean } {
    return { wrote: this.#armed.delete(bundleId) }
  }

  #apps(): PlayedApps {
    return this.#file && existsSync(this.#file) ? (JSON.parse(readFileSync(this.#file, 'utf8')) as PlayedApps) : {}
  }
}

function pagesOf({ title = '', webAreas }: BrowserWindow, options: WebAreaOptions, walk: BoundedWalk): BrowserWindow['webAreas'] {
  if (options.windowTitles?.includes(title) === false) return []
  return webAreas.map(({ url, tree }) => {
    const isRead = url && url !== 'about:blank' ? new URL(url).host === options.urlHost : options.blankPageWindowTitles?.includes(title)
    return { url, tree: isRead && tree ? walk.copy([tree])[0] : undefined }
  })
}

/** Copies as much of some trees as the options allow. */
class BoundedWalk {
  truncated = false
  readonly #options: SnapshotOptions
  #nodes = 0

  constructor(options: SnapshotOptions) {
    this.#options = options
  }

  copy(nodes: AxNode[], depth = 0): AxNode[] {
    const { maxDepth = Infinity, maxNodes = Infinity, maxChildrenPerElement = Infinity, readDomClasses } = this.#options
    const copies: AxNode[] = []
    for (const node of nodes) {
      if (depth > maxDepth || this.#nodes >= maxNodes || copies.length >= maxChildrenPerElement) {
        this.truncated = true
        break
      }
      this.#nodes += 1
      const { role, subrole, title, description, value, identifier } = node
      const classes = readDomClasses ? node.classes : undefined
      copies.push({ role, subrole, title, description, value, identifier, classes, children: this.copy(node.children, depth + 1) })
    }
    return copies
  }
}

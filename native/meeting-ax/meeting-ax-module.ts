/** One element of a window, as macOS shows it to assistive programs. */
export interface AxNode {
  role: string
  subrole?: string
  title?: string
  description?: string
  value?: string
  identifier?: string
  /** The classes of a web page's element, where they were asked for. */
  classes?: string[]
  children: AxNode[]
}

export interface SnapshotOptions {
  maxDepth?: number
  maxNodes?: number
  maxChildrenPerElement?: number
  timeBudgetMs?: number
  perWindowBudgetMs?: number
  perWebAreaBudgetMs?: number
  readDomClasses?: boolean
}

export interface WebAreaOptions extends SnapshotOptions {
  /** With false, only the windows are listed. */
  findWebAreas?: boolean
  /** Only the pages of this host are read. */
  urlHost?: string
  maxSearchDepth?: number
  maxSearchNodes?: number
  /** The windows in which pages are looked for. */
  windowTitles?: string[]
  /** The windows whose pages without an address are read too. */
  blankPageWindowTitles?: string[]
}

export interface AppSnapshot {
  ok: true
  windows: AxNode[]
  appVersion?: string
  /** A budget stopped the walk. */
  truncated: boolean
}

export interface BrowserWindow {
  subrole?: string
  title?: string
  onScreen: boolean
  webAreas: { url?: string; tree?: AxNode }[]
}

export interface BrowserHost {
  bundleId: string
  pid: number
  appVersion?: string
  windows: BrowserWindow[]
}

export interface WebAreaSnapshot {
  ok: true
  hosts: BrowserHost[]
  truncated: boolean
  windowIdUnavailable: number
}

export interface SnapshotFailure {
  ok: false
  reason?: string
  windowIdUnavailable?: number
}

/** The native module that reads other apps' windows. Every call blocks, so it belongs in a process of its own. */
export interface MeetingAxModule {
  isSupported(): boolean
  snapshotApp(bundleId: string, options: SnapshotOptions): AppSnapshot | SnapshotFailure
  snapshotWebAreas?(bundleIds: readonly string[], options: WebAreaOptions): WebAreaSnapshot | SnapshotFailure
  /** Asks an app to show its web content. `wrote` says that it had not been asked before. */
  armEnhancedUserInterface?(bundleId: string): { wrote: boolean }
  armAccessibility?(bundleId: string, attribute: string): { wrote: boolean }
  restoreAccessibility?(bundleId: string, attribute: string): { wrote: boolean; reason?: string } | undefined
}

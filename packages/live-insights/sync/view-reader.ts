import type { AgentViewTransport, ViewReadResult, ViewRequest } from '../transport/agent-view-transport.ts'
import type { AgentViewEnvelope } from '../view/agent-view.ts'
import { isNewerViewVersion, maxViewVersion, parseViewVersion, type ViewVersion } from '../view/view-version.ts'
import type { LiveViewSyncPolicy } from './sync-policy.ts'
import type { SyncTimers } from './sync-timers.ts'
import { viewProgress, type ViewProgress } from './view-progress.ts'

/** What is known after a review. */
export interface ItemActionNote {
  viewVersion: ViewVersion | null
  /** The review was taken and its item is patched into the view, so one step of the version is accounted for. */
  isPatched: boolean
}

interface ReadTicket {
  startedAt: number
  unconditional: boolean
  superseded: boolean
  abort(): void
}

/** How a read went: only a "current" one tells how the analysis stands. */
export interface ReadReport {
  outcome: 'current' | 'answered' | 'unanswered'
  startedAt: number
}

interface ReaderOwner {
  meetingId: string
  transport: Pick<AgentViewTransport, 'getView'>
  policy: LiveViewSyncPolicy
  timers: SyncTimers
  applyView(view: AgentViewEnvelope | null): void
  isCurrentAccount(): boolean
  isFollowing(): boolean
  onRead(report: ReadReport): void
}

/** Reads a meeting's view, one read at a time, and never lets an older view replace a newer one. */
export class ViewReader {
  applied: (ViewProgress & { revision: number }) | null = null
  unavailable = false
  /** Failed reads in a row. */
  failures = 0
  readonly #owner: ReaderOwner
  /** The highest version that was applied or that a review reported. */
  #floor: bigint | null = null
  #inFlight: ReadTicket | null = null
  #dirty = false
  #needUnconditional = false
  /** A review has left the view in doubt. In a finished meeting, nothing else would ever read again. */
  #isInDoubt = false
  #isStopped = false

  constructor(owner: ReaderOwner) {
    this.#owner = owner
  }

  /** All requests during a read become one further read. */
  requestRead({ unconditional = false } = {}): void {
    if (this.#isStopped) return
    this.#needUnconditional ||= unconditional
    this.#dirty = true
    if (!this.#inFlight) void this.#read()
  }

  readIfNewer(announced: ViewVersion | null): void {
    if (isNewerViewVersion(parseViewVersion(announced), this.applied?.version ?? null)) this.requestRead()
  }

  noteItemAction({ viewVersion, isPatched }: ItemActionNote): void {
    // The read under way may show the item as it was before.
    if (this.#inFlight) this.#inFlight.superseded = true
    this.#inFlight?.abort()
    const version = parseViewVersion(viewVersion)
    this.#floor = maxViewVersion(this.#floor, version)
    if (isPatched && version !== null && this.applied?.version === version - 1n) {
      this.applied = { ...this.applied, version }
    } else if (version === null ? !isPatched : isNewerViewVersion(version, this.applied?.version ?? null)) {
      this.#isInDoubt = true
      this.requestRead()
    }
  }

  clear(): void {
    this.applied = null
    this.#owner.applyView(null)
  }

  stop(): void {
    this.#isStopped = true
    this.#inFlight?.abort()
  }

  async #read(): Promise<void> {
    const { timers, onRead } = this.#owner
    const since = this.#needUnconditional ? null : this.#cursor()
    const aborting = new AbortController()
    const ticket = { startedAt: timers.now(), unconditional: !since, superseded: false, abort: () => aborting.abort() }
    this.#dirty = this.#needUnconditional = false
    this.#inFlight = ticket
    timers.cancel('retry')

    const result = await this.#getView({ ...since, signal: aborting.signal })
    this.#inFlight = null
    if (this.#isStopped) return

    const hasFailed = !result && !ticket.superseded
    let outcome: ReadReport['outcome'] = 'unanswered'
    if (result && !ticket.superseded) {
      outcome = this.#readSucceeded(result) ? 'current' : 'answered'
    } else {
      this.#dirty = true
      this.#needUnconditional ||= ticket.unconditional
      if (hasFailed) this.#readFailed()
    }
    onRead({ outcome, startedAt: ticket.startedAt })
    if (this.#dirty && !hasFailed) this.requestRead()
  }

  #cursor(): Pick<ViewRequest, 'sinceViewVersion' | 'sinceRevision'> | null {
    if (!this.applied?.isLive) return null
    const { version, revision } = this.applied
    return version === null ? { sinceRevision: revision } : { sinceViewVersion: String(version) }
  }

  async #getView(request: Omit<ViewRequest, 'meetingId'>): Promise<ViewReadResult | null> {
    try {
      return await this.#owner.transport.getView({ meetingId: this.#owner.meetingId, ...request })
    } catch {
      return null
    }
  }

  #readFailed(): void {
    const { timers, isFollowing } = this.#owner
    this.failures++
    const isWanted = isFollowing() || !this.applied || this.#isInDoubt
    if (isWanted) timers.set('retry', timers.backoff(this.failures - 1), () => this.requestRead())
  }

  /** Answers whether the applied view is now the backend's. */
  #readSucceeded(result: ViewReadResult): boolean {
    const { timers, policy, isCurrentAccount, isFollowing } = this.#owner
    this.failures = 0
    this.#isInDoubt = false
    if (result.kind === 'unchanged') return true
    if (!isCurrentAccount()) return false
    if (result.kind === 'view') return this.#applyRead(result.view)
    this.unavailable = true
    this.clear()
    if (isFollowing()) timers.set('unavailable', policy.unavailableRecheckMs, () => this.requestRead())
    return false
  }

  #applyRead(view: AgentViewEnvelope): boolean {
    const { meetingId, timers, applyView } = this.#owner
    const progress = viewProgress(view)
    const isOutdated = progress.version !== null && isNewerViewVersion(this.#floor, progress.version)
    if (view.meeting_id !== meetingId || isOutdated) return false
    this.applied = { ...progress, revision: view.revision }
    this.#floor = maxViewVersion(this.#floor, progress.version)
    this.unavailable = false
    timers.cancel('unavailable')
    applyView(view)
    return true
  }
}

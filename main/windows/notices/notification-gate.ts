import type { NotificationRecord } from '#shared/windows/notification-record.ts'
import { logger } from '../../core/log/logger.ts'
import { TtlMap } from '../../core/ttl-map.ts'

const log = logger.child({ service: 'NotificationManager' })

const RATE_LIMIT_PER_MINUTE = 8
const DEDUP_WINDOW_MS = 300_000
const GROUP_INACTIVITY_MS = 120_000
const NAMED_IN_SUMMARY = 3

const GROUP_NOUNS: Partial<Record<NotificationRecord['category'], string>> = {
  email: 'new email',
  task: 'task update',
  sequence: 'sequence update',
  deal: 'deal update'
}

type Members = [NotificationRecord, ...NotificationRecord[]]

/** Keeps repeats and floods from the user, and makes one notice of a group's many. */
export class NotificationGate {
  readonly #dispatch: (record: NotificationRecord) => void
  readonly #recent = new TtlMap({ max: 500, ttl: DEDUP_WINDOW_MS })
  readonly #groups = new Map<string, { members: Members; timer: NodeJS.Timeout }>()
  #shownTimestamps: number[] = []

  constructor(dispatch: (record: NotificationRecord) => void) {
    this.#dispatch = dispatch
  }

  admit(record: NotificationRecord): void {
    const key = resolveDedupKey(record)
    if (key && this.#recent.has(key)) return log.info('Dedup: skipping %s', record.id)
    if (this.#isRateLimited(record)) return log.info('Rate limited: skipping %s', record.id)
    if (key) this.#recent.set(key)
    this.#shownTimestamps.push(Date.now())
    if (record.groupId) this.#addToGroup(record.groupId, record)
    else this.#dispatch(record)
  }

  /** Forgets what it has seen; waiting groups get no summary. */
  clear(): void {
    this.#recent.clear()
    this.#shownTimestamps = []
    for (const { timer } of this.#groups.values()) clearTimeout(timer)
    this.#groups.clear()
  }

  #isRateLimited({ priority }: NotificationRecord): boolean {
    if (priority === 0) return false
    this.#shownTimestamps = this.#shownTimestamps.filter((time) => time > Date.now() - 60_000)
    return this.#shownTimestamps.length >= RATE_LIMIT_PER_MINUTE
  }

  #addToGroup(groupId: string, record: NotificationRecord): void {
    const group = this.#groups.get(groupId)
    clearTimeout(group?.timer)
    const members: Members = group ? [...group.members, record] : [record]
    const timer = setTimeout(() => {
      this.#groups.delete(groupId)
      this.#dispatch(buildGroupSummary(members))
    }, GROUP_INACTIVITY_MS)
    this.#groups.set(groupId, { members, timer })
  }
}

/** The sources of meeting prompts and reminders see to their repeats themselves. */
function resolveDedupKey({ dedupKey, entityId, category }: NotificationRecord): string | undefined {
  return dedupKey || (entityId && category !== 'meeting' ? `${category}:${entityId}` : undefined)
}

function buildGroupSummary(members: Members): NotificationRecord {
  const { groupId, entityId: _entityId, ...first } = members[0]
  const named = members.slice(0, NAMED_IN_SUMMARY).map(({ title }) => title)
  const others = members.length - named.length
  return {
    ...first,
    id: `group-${groupId}-${Date.now()}`,
    title: `${members.length} ${GROUP_NOUNS[first.category] ?? 'new notification'}${members.length > 1 ? 's' : ''}`,
    body: named.join(', ') + (others > 0 ? ` and ${others} more` : ''),
    actions: [{ id: 'view_all', label: 'View all', type: 'navigate', target: `/${first.category}s`, style: 'primary' }]
  }
}

import { ACTION_TARGET, type ItemAction, type ItemActionResult } from '#packages/live-insights/index.ts'
import { notFound } from '../http/problem.ts'
import { sentencesIn } from '../language/sentences.ts'
import { spokenIn, transcriptOf } from '../meetings/transcript.ts'
import type { MeetingRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'
import { stableId } from '../team/stable-id.ts'
import { unattended } from '../unattended.ts'
import type { Finding, InsightItemRecord, InsightViewRecord } from './insight-records.ts'
import { SLOT_RULES } from './playbooks.ts'
import { actionsOn, presentItem } from './present-view.ts'

/** Sentences that are saved in a burst share one pass. */
const PASS_DELAY_MS = 200

type Progress = Pick<InsightViewRecord, 'is_live' | 'analysis_state' | 'agent_status'>

/** The agents that follow the saved sentences of meetings, and the reviews of what they find. */
export class InsightAgents {
  readonly #records: Records
  readonly #announce: (view: InsightViewRecord) => void
  readonly #duePasses = new Map<string, NodeJS.Timeout>()

  constructor(records: Records, announce: (view: InsightViewRecord) => void) {
    this.#records = records
    this.#announce = announce
  }

  /** Something was said in a meeting, or its recording began or ended. */
  follow(meetingId: string): void {
    if (this.#duePasses.has(meetingId)) return
    const pass = () => {
      this.#duePasses.delete(meetingId)
      const meeting = this.#records.of('meeting').get(meetingId)
      if (meeting) this.pass(meeting)
    }
    const timer = setTimeout(() => unattended('look for live insights', pass), PASS_DELAY_MS)
    this.#duePasses.set(meetingId, timer)
  }

  /** Goes through all that was said. Whatever that changes is one step of the view's version. */
  pass(meeting: MeetingRecord): InsightViewRecord {
    const items = this.#records.of('insight_item')
    const sentences = sentencesIn(spokenIn(this.#records, meeting))
    const former = new Map(this.itemsOf(meeting.id).map((item) => [item.id, item]))
    const found = new Set<string>()
    let isChanged = false
    for (const slot of SLOT_RULES) {
      let entries = Math.max(0, ...[...former.values()].filter(({ slot_key }) => slot_key === slot.key).map(({ entry }) => entry))
      for (const [name, finding] of slot.find(sentences)) {
        const id = stableId(`${meeting.id} ${slot.key} ${name}`)
        const item = former.get(id)
        found.add(id)
        // As text, since what has been stored has lost its empty values.
        if (JSON.stringify(item?.finding) === JSON.stringify(finding)) continue
        isChanged = true
        const review_status = reviewStatusOf(finding, item)
        if (item) {
          this.#change(item, { finding, review_status })
        } else {
          const at = arisenAt(meeting, finding)
          const place = { id, meeting_id: meeting.id, slot_key: slot.key, entry: ++entries }
          items.put({ ...place, finding, review_status, version: 1, created_at: at, updated_at: at })
        }
      }
    }
    // What was said since can show that something meant nothing. What people have reviewed stays.
    for (const { id, review_status } of former.values()) {
      if (found.has(id) || (review_status ?? 'open') !== 'open') continue
      isChanged = true
      items.delete(id)
    }
    const view = this.#records.of('insight_view').get(meeting.id)
    const progress = this.#progressOf(meeting)
    const isAsBefore = view && !isChanged && Object.entries(progress).every(([key, value]) => view[key as keyof Progress] === value)
    return isAsBefore ? view : this.#step(meeting.id, progress)
  }

  itemsOf(meetingId: string): InsightItemRecord[] {
    return this.#records.of('insight_item').having('meeting_id', meetingId)
  }

  /** A review holds only for the version of the item that its sender has seen. */
  review(meetingId: string, itemId: string, action: ItemAction, expectedVersion: number): ItemActionResult {
    const item = this.#records.of('insight_item').get(itemId)
    const view = this.#records.of('insight_view').get(meetingId)
    if (!view || item?.meeting_id !== meetingId) throw notFound('No item found')
    const refusal = (error: string) => ({ ok: false, error, item: presentItem(item, true), view_version: String(view.version) })
    if (item.version !== expectedVersion) return refusal('version_conflict')
    if (!actionsOn(item).includes(action)) return refusal('invalid_transition')
    const reviewed = this.#change(item, { review_status: ACTION_TARGET[action] })
    return { ok: true, item: presentItem(reviewed, true), view_version: String(this.#step(meetingId, view).version) }
  }

  stop(): void {
    for (const timer of this.#duePasses.values()) clearTimeout(timer)
    this.#duePasses.clear()
  }

  #change({ id, version }: InsightItemRecord, fields: Partial<InsightItemRecord>): InsightItemRecord {
    return this.#records.of('insight_item').change(id, { ...fields, version: version + 1, updated_at: new Date().toISOString() })
  }

  #step(meetingId: string, progress: Progress): InsightViewRecord {
    const views = this.#records.of('insight_view')
    const version = (views.get(meetingId)?.version ?? 0) + 1
    const view = views.put({ ...progress, id: meetingId, meeting_id: meetingId, version, updated_at: new Date().toISOString() })
    this.#announce(view)
    return view
  }

  #progressOf(meeting: MeetingRecord): Progress {
    const sessions = this.#records.of('local_session').having('meeting_id', meeting.id)
    const is_live = sessions.some(({ status }) => status === 'RECORDING')
    const transcript = transcriptOf(this.#records, meeting.id)
    const { id: lastSessionId, capture } = sessions.at(-1) ?? {}
    const savedSeq = transcript.reduce((last, { id, seq = 0 }) => (id.startsWith(`${lastSessionId}/`) ? Math.max(last, seq) : last), 0)

    let analysis_state: Progress['analysis_state'] = capture?.action === 'finish' ? 'completed' : 'caught_up'
    // The device has numbered sentences that are still on their way.
    if (savedSeq < (capture?.last_seq ?? 0)) analysis_state = 'running'
    if (meeting.meeting_status === 'completed') analysis_state = 'completed'
    if (is_live) analysis_state = 'running'
    // While the agents wait, a page with the planned meeting open goes on listening, and hears that somebody records it.
    const isActive = meeting.meeting_status === 'active' && Date.now() < Date.parse(meeting.ends_at ?? '')
    if (isActive && !meeting.is_recorded) analysis_state = 'waiting'

    // A meeting that a device has made for a new note is about to be recorded.
    const hasAgents = meeting.is_recorded || meeting.origin_platform !== null
    return { is_live, analysis_state, agent_status: transcript.length > 0 ? 'active' : hasAgents ? 'not_started' : null }
  }
}

/** People review a feed, and what a checklist only supposes. Their word stands until the agent claims something else. */
function reviewStatusOf({ state, summary }: Finding, former: InsightItemRecord | undefined): InsightItemRecord['review_status'] {
  if (state === null) return former?.review_status ?? 'open'
  if (state !== 'inferred') return null
  return (former?.finding.summary === summary && former.review_status) || 'open'
}

/** When its words were said, so that the feed of a past meeting, which one pass makes, is in the order of the call too. */
function arisenAt({ started_at, created_at }: MeetingRecord, { saidMs }: Finding): string {
  return new Date(Date.parse(started_at ?? created_at) + saidMs).toISOString()
}

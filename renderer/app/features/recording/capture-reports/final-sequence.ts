import { membersOf, readStoredJson, storeText } from '../../../base/storage/page-storage.ts'

const FINAL_SEQUENCE_STORAGE_KEY = 'kiroa.recording.finalSequence'
/** A whole session is written each time. A number that a crash loses meanwhile follows from its sentence's position. */
const WRITE_DELAY_MS = 1000
/** The running session and the one before it. */
const KEPT_SESSIONS = 2

interface Numbering {
  last: number
  bySegment: Map<string, number>
}

type FinalSequence = ReturnType<typeof createFinalSequence>

/** Numbers the finals of each session from 1, so that a capture report can say up to which one the backend should have them. */
export function createFinalSequence({ storage = sessionStorage }: { storage?: Storage } = {}) {
  /** The session that got a number last comes last. */
  const sessions = readStoredNumbering(storage)
  let writeTimer: ReturnType<typeof setTimeout> | undefined

  /**
   * The same number for the same segment, else the next one. It is never below the final's position in its recording, which the
   * main process keeps: so the numbers go on where this page knows nothing of the earlier ones.
   */
  function seqFor({ sessionId, segmentId, position = 1 }: { sessionId: string; segmentId: string; position?: number }): number {
    const numbering = sessions.get(sessionId) ?? { last: 0, bySegment: new Map<string, number>() }
    const known = numbering.bySegment.get(segmentId)
    if (known !== undefined) return known
    numbering.last = Math.max(numbering.last + 1, position)
    numbering.bySegment.set(segmentId, numbering.last)

    sessions.delete(sessionId)
    sessions.set(sessionId, numbering)
    for (const old of [...sessions.keys()].slice(0, -KEPT_SESSIONS)) sessions.delete(old)
    writeTimer ??= setTimeout(flush, WRITE_DELAY_MS)
    return numbering.last
  }

  /** The highest number of a session; 0 before its first. */
  function lastSeq(sessionId: string): number {
    return sessions.get(sessionId)?.last ?? 0
  }

  /** Stores the numbers of the session that got one last. */
  function flush(): void {
    clearTimeout(writeTimer)
    writeTimer = undefined
    const [sessionId, numbering] = [...sessions].at(-1) ?? []
    if (numbering)
      storeText(storage, FINAL_SEQUENCE_STORAGE_KEY, JSON.stringify({ sessionId, bySegment: Object.fromEntries(numbering.bySegment) }))
  }

  return { seqFor, lastSeq, flush }
}

function readStoredNumbering(storage: Storage): Map<string, Numbering> {
  const { sessionId, bySegment } = membersOf(readStoredJson(storage, FINAL_SEQUENCE_STORAGE_KEY))
  const numbers = Object.entries(membersOf(bySegment))
  if (typeof sessionId !== 'string' || !numbers.every((entry): entry is [string, number] => isSeq(entry[1]))) return new Map()
  return new Map([[sessionId, { last: numbers.reduce((last, [, seq]) => Math.max(last, seq), 0), bySegment: new Map(numbers) }]])
}

function isSeq(value: unknown): value is number {
  return Number.isInteger(value) && (value as number) >= 1
}

let shared: FinalSequence | undefined

/** The page's one numbering, which outlives a reload. */
export function recordingFinalSequence(): FinalSequence {
  if (!shared) addEventListener('pagehide', () => shared?.flush())
  return (shared ??= createFinalSequence())
}

/**
 * Counts, in fixed buckets, how far named lines were off in time, how close the runner-up speaker
 * came and how large the backlog was. Callers feed in single measurements, and snapshot hands out
 * the totals so far.
 */
const BACKLOG_SAMPLE_INTERVAL_MS = 5000

/** How well the named segments lined up with what the sources saw; for the log. */
export class AlignmentStats {
  readonly #offsets = { lt_neg_1000: 0, neg_1000_to_neg_300: 0, neg_300_to_300: 0, '300_to_1000': 0, gt_1000: 0 }
  readonly #contested = { none: 0, lt_0_5: 0, '0_5_to_0_9': 0, gte_0_9: 0 }
  readonly #backlogs = { lt_100: 0, '100_to_300': 0, '300_to_1000': 0, '1000_to_5000': 0, gt_5000: 0 }
  #maxBacklogMs: number | null = null
  /**
   * Lets the first sample through whatever the clock says.
   */
  #sampledAtMs = -Infinity

  recordNamedLine({ offsetMs, bestScore, runnerUpScore = 0 }: { offsetMs: number; bestScore: number; runnerUpScore?: number }): void {
    this.#offsets[offsetBucket(offsetMs)] += 1
    this.#contested[contestedBucket(bestScore, runnerUpScore)] += 1
  }

  sampleBacklog({ backlogMs, nowMs }: { backlogMs: number; nowMs: number }): void {
    // A peak between two samples is missing from the maximum too.
    if (nowMs - this.#sampledAtMs < BACKLOG_SAMPLE_INTERVAL_MS) return
    this.#sampledAtMs = nowMs
    const rounded = Math.max(0, Math.round(backlogMs))
    this.#backlogs[backlogBucket(rounded)] += 1
    this.#maxBacklogMs = Math.max(this.#maxBacklogMs ?? 0, rounded)
  }

  snapshot() {
    // Copies, so later counting does not change a snapshot already taken.
    return {
      offsetBuckets: { ...this.#offsets },
      contestedBuckets: { ...this.#contested },
      speakerBacklogMsMax: this.#maxBacklogMs,
      speakerBacklogBuckets: { ...this.#backlogs }
    }
  }
}

function offsetBucket(ms: number) {
  if (ms < -1000) return 'lt_neg_1000'
  if (ms < -300) return 'neg_1000_to_neg_300'
  if (ms <= 300) return 'neg_300_to_300'
  return ms <= 1000 ? '300_to_1000' : 'gt_1000'
}

/**
 * Scores of 4 and 3 give 0.75, hence 0_5_to_0_9. The first check also keeps a zero best score out
 * of the division.
 */
function contestedBucket(best: number, runnerUp: number) {
  if (best <= 0 || runnerUp <= 0) return 'none'
  if (runnerUp / best < 0.5) return 'lt_0_5'
  return runnerUp / best < 0.9 ? '0_5_to_0_9' : 'gte_0_9'
}

/**
 * Upper bounds are exclusive: 300 counts as 300_to_1000.
 */
function backlogBucket(ms: number) {
  if (ms < 100) return 'lt_100'
  if (ms < 300) return '100_to_300'
  if (ms < 1000) return '300_to_1000'
  return ms < 5000 ? '1000_to_5000' : 'gt_5000'
}

import type { MeetingAxWorkerMessage } from '#shared/speakers/meeting-ax-messages.ts'

/** One look at a meeting app, and what came of it. */
export type Pass = () => MeetingAxWorkerMessage

export interface PassTools {
  post: (message: MeetingAxWorkerMessage) => void
  log: (line: string) => void
  /** Keeps what was seen for a developer who asked for it. */
  dump: (observedAtMs: number, record: object) => void
  now: () => number
}

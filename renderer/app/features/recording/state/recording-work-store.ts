import { create } from 'zustand'

interface RecordingWork {
  /** The stops and finalizations under way. */
  endingCount: number
  /** The finals that the backend doesn't have yet: their meetings, by window key. */
  unsavedFinals: ReadonlyMap<string, string | null>
}

/** What is still to be done for recordings, also when none runs any more. */
export const useRecordingWorkStore = create<RecordingWork>(() => ({ endingCount: 0, unsavedFinals: new Map() }))

/** Runs a stop or a finalization so that a sign-out or a restart can wait for it. */
export async function runAsEnding<Result>(flow: () => Promise<Result>): Promise<Result> {
  const count = (change: number) => useRecordingWorkStore.setState(({ endingCount }) => ({ endingCount: endingCount + change }))
  count(1)
  try {
    return await flow()
  } finally {
    count(-1)
  }
}

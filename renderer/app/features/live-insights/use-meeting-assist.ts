/** @unbuilt Only holds the place of live insights. */

/** What the agents that follow a meeting have found so far. */
export interface MeetingAssist {
  status: 'loading' | 'ready'
}

/** The live insights of a meeting; null when it has none. */
export function useMeetingAssist(_meetingId: string | null): MeetingAssist | null {
  return null
}

/** Whether recordings come with live insights. The flag `LIVE_MEETING_WORKSPACE` is to decide that. */
export function useIsLiveMeetingWorkspaceEnabled(): boolean {
  return false
}

import { getDockMode, useDockStore } from '../../dock-state/dock-store.ts'

/** Whether a meeting's widget is expanded, which is the same as its dock showing the recording. */
export function useWidgetExpansion(meetingId: string) {
  const expanded = useDockStore((dock) => isRecordingWidgetExpanded(dock, meetingId))
  const onExpandedChange = (isExpanded: boolean) => useDockStore.getState().setExpanded(meetingId, isExpanded)
  return { expanded, onExpandedChange, collapse: () => onExpandedChange(false) }
}

function isRecordingWidgetExpanded(dock: Parameters<typeof getDockMode>[0], meetingId: string): boolean {
  return getDockMode(dock, { kind: 'meeting', meetingId }) === 'recording'
}

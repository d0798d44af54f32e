import { getDockMode, useDockStore } from '../../chat-state/dock-store.ts'

/** Whether a meeting's widget is expanded, which is the same as its dock showing the recording. */
export function useWidgetExpansion(meetingId: string) {
  const expanded = useDockStore((dock) => getDockMode(dock, { kind: 'meeting', meetingId }) === 'recording')
  const onExpandedChange = (isExpanded: boolean) => useDockStore.getState().setExpanded(meetingId, isExpanded)
  return { expanded, onExpandedChange, collapse: () => onExpandedChange(false) }
}

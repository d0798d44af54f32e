import type { NotificationAction, NotificationRecord } from '#shared/windows/notification-record.ts'

const CLOSING_ACTIONS = ['join_meeting_only', 'transcribe_on_desktop', 'extend_recording']

/** What a page means by the id of a button. The dismiss button stands for no action. */
export function resolveAction({ actions, defaultAction }: NotificationRecord, actionId: string): NotificationAction | undefined {
  const [first] = actions
  const action = actions.find(({ id }) => id === actionId) ?? (first && toSyntheticAction(first, actionId))
  return action ?? (actionId === 'default_click' ? defaultAction : undefined)
}

export function closesNotice({ id, type }: NotificationAction): boolean {
  return type === 'dismiss' || CLOSING_ACTIONS.includes(id)
}

/** A reminder carries one action, of which its buttons make their own. */
function toSyntheticAction({ target = '', params }: NotificationAction, id: string): NotificationAction | undefined {
  const record = { id, type: 'navigate', target, params: { ...params, action: 'start_recording' }, style: 'primary' } as const
  if (id === 'transcribe_on_desktop' || id === 'transcribe_without_bot') return record
  if (id !== 'join_meeting_only' || !params?.meetingUrl) return undefined
  return { id, type: 'open_external', target: params.meetingUrl, style: 'primary' }
}

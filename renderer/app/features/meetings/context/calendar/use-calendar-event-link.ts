import { apiClient, queryClient } from '#packages/openapi-client/index.ts'
import { CALENDAR_EVENT_BY_GROUP_KEY } from './use-calendar-event-by-group-key.ts'

/** Links an ad-hoc meeting to a calendar event. */
export function useAssociateCalendarEvent() {
  const { mutateAsync } = apiClient.MeetingService.useAssociateAdhocMeetingWithCalendarEvent({
    mutationOptions: { onSuccess: () => refetchMeetingsThen([CALENDAR_EVENT_BY_GROUP_KEY]) }
  })
  return { associate: mutateAsync }
}

/** Takes a meeting's calendar event away. */
export function useDisassociateCalendarEvent() {
  const { mutateAsync } = apiClient.MeetingService.useRemoveCalendarEventAssociation({
    mutationOptions: { onSuccess: () => refetchMeetingsThen(['calendar_event', 'list'], [CALENDAR_EVENT_BY_GROUP_KEY]) }
  })
  return { disassociate: mutateAsync }
}

/** The meetings come first, since they say which events are looked up. */
async function refetchMeetingsThen(...staleKeys: string[][]): Promise<void> {
  await queryClient.refetchQueries({ queryKey: ['meeting'] })
  await Promise.all(staleKeys.map((queryKey) => queryClient.invalidateQueries({ queryKey })))
}

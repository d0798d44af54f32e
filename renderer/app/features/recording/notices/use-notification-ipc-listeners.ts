/*
 * Carries out the action of a clicked notice: the click comes from the bridge and goes to
 * routeNotificationClick, together with the functions that navigate or start a recording.
 */
import { useNavigate } from '@tanstack/react-router'
import { useEffectEvent, useLayoutEffect } from 'react'
import type { NotificationClick } from '#shared/windows/notification-record.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { useCreateAdhocMeeting } from '../starting/use-create-adhoc-meeting.ts'
import { useStartCalendarEventRecording } from '../starting/use-start-calendar-event-recording.ts'
import { routeNotificationClick } from './route-notification-click.ts'

/** Does what the user chose on one of the app's notices. */
export function useNotificationIpcListeners(): void {
  const navigate = useNavigate()
  const { createAndNavigate } = useCreateAdhocMeeting()
  const { startRecordingAndNavigate } = useStartCalendarEventRecording()
  // An effect event sees the functions of the latest render, so the subscription below can be made
  // once and still not call outdated ones. A failure of the routing goes to detach, as nobody
  // awaits it here.
  const carryOut = useEffectEvent(({ action }: NotificationClick) =>
    detach(routeNotificationClick(action, { navigate, createAndNavigate, startRecordingAndNavigate }), "carry out a notice's action")
  )
  // What onClicked returns ends the subscription, and it is handed to React as the cleanup.
  useLayoutEffect(() => window.desktopBridge.notification.onClicked((click) => carryOut(click)), [])
}

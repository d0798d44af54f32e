/*
 * Runs the analytics listeners against a fake bridge and reads back what they report. Two
 * module-level signals stand for the notices that arrive and the clicks on them, and an array
 * gathers what reaches the analytics sink. The hook is mounted anew before each test, so the tests
 * begin with no remembered notice.
 */
import { cleanup, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { NotificationAction, NotificationClick, NotificationRecord } from '#shared/windows/notification-record.ts'
import { signal } from '../../../base/testing/fake-desktop-bridge.ts'
import { useNotificationAnalyticsListeners } from './use-notification-analytics-listeners.ts'

const received = signal<[Partial<NotificationRecord>]>()
const clicked = signal<[NotificationClick]>()
let events: Record<string, unknown>[]

/**
 * The action id is 'a' in these clicks, so the type alone decides which outcome is derived.
 */
const click = (notificationId: string, type: NotificationAction['type']) =>
  clicked.send({ notificationId, actionId: 'a', action: { id: 'a', label: '', type } })

beforeEach(() => {
  events = []
  // The sink and the bridge have to stand before the hook is rendered, since its layout effect
  // subscribes at once.
  window.__kiroaAnalyticsSink = { capture: (name, properties) => events.push({ name, ...properties }) }
  vi.stubGlobal('desktopBridge', { notification: { onReceived: received.subscribe, onClicked: clicked.subscribe } })
  renderHook(useNotificationAnalyticsListeners)
})
// Unmounting ends the subscriptions. The signals outlive a test, so a hook left mounted would
// report the next test's notices a second time.
afterEach(cleanup)

it('reports what became of a meeting prompt, and only the click of other notices', () => {
  // The body is a blank, which is trimmed away and so gives has_meeting_title: false.
  received.send({ id: 'prompt', body: ' ', analyticsKind: 'meeting_close', entityType: 'meeting', entityId: 'm' })
  click('prompt', 'dismiss')
  received.send({ id: 'limit', body: '', analyticsKind: 'max_limit', entityType: 'chat', entityId: 'c' })
  click('limit', 'recording_extend')
  expect(events).toMatchObject([
    { name: 'notification_meeting_close_surfaced', meeting_id: 'm', has_meeting_title: false },
    { name: 'notification_clicked', kind: 'meeting_close', action_id: 'a', meeting_id: 'm' },
    { name: 'meeting_detection_prompt_outcome', outcome: 'dismissed', source: 'os_notification', meeting_id: 'm' },
    { name: 'notification_max_limit_surfaced' },
    { name: 'notification_clicked', kind: 'max_limit' }
  ])
  // toMatchObject lets further fields pass, so the absence of the chat's id needs a check of its
  // own.
  expect(events[3]).not.toHaveProperty('meeting_id')
})

it('remembers the latest 64 notices', () => {
  // Ids 0 to 64 make 65 notices. The last one pushes out '0', while '1' is still known.
  for (let id = 0; id < 65; id++) received.send({ id: String(id), body: '', analyticsKind: 'scheduled_meeting' })
  events = []
  click('0', 'navigate')
  click('1', 'navigate')
  expect(events).toMatchObject([{ kind: 'unknown' }, { kind: 'scheduled_meeting' }, { outcome: 'accepted' }])
})

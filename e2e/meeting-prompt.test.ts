/*
 * Runs the app once for each edition against one shared backend and one virtual sound device, and
 * follows its log from the calendar poll to the notification. The order matters: the event has to
 * stand in the records before the app starts, so that the first poll finds it, and the app has to
 * have polled before the call takes the microphone.
 */
import { afterAll, expect, it } from 'vitest'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { meetingOfEvent } from '../backend/calendar/meeting-of-event.ts'
import { startBackend } from '../backend/start-backend.ts'
import { addEvent } from '../backend/team/calendar-events.ts'
import { RunningApp } from './support/running-app.ts'
import { signedInHome } from './support/signed-in-home.ts'

const backend = await startBackend()
const sound = await VirtualSound.start()
afterAll(() => Promise.all([backend.close(), sound.stop()]))

// Each edition has its own way to learn who holds the microphone.
it.each(['win32', 'darwin'])('offers to take notes of the calendar’s meeting when its call begins (%s)', async (edition) => {
  const { records } = backend
  // At some times of the day another meeting begins as near to now as this one.
  const events = records.of('user_calendar_event')
  // The backend outlives a single run, so the event of the first edition would otherwise still be
  // there for the second.
  for (const { id } of events.all()) events.delete(id)
  const now = new Date()
  const event = addEvent(records, now, { title: 'Demo for Acme', time: now.toTimeString(), people: ['mara'], provider: 'Zoom' }, now)
  meetingOfEvent(records, event)

  const environment = { KIROA_WEBAPP_URL: backend.origin, KIROA_HOST_PLATFORM: edition, ...sound.environment }
  const app = new RunningApp({ home: signedInHome(backend), environment })
  await app.says('Polled upcoming events')
  const leaveCall = await sound.runApp('zoom', 'records', 'microphone')
  await app.says(`Matched detected meeting to calendar event: ${event.id}`)
  await app.says('Notification received: meeting-detected-')
  leaveCall()
  expect(await app.quit()).toBe(0)
})

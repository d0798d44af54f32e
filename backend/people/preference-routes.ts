/*
 * Keeps a person's meeting switches in one record under the user's own id. Reading and patching
 * both answer through answerFor, so a patch returns the stored state in the same shape as a read.
 */
import { Hono } from 'hono'
import * as z from 'zod'
import { readBody } from '../http/read-body.ts'
import type { BackendParts } from '../backend-parts.ts'
import type { SignedInEnvironment } from '../sign-in/signed-in-environment.ts'

const MeetingPreferences = z.strictObject({
  detect_meetings: z.boolean().optional(),
  meeting_reminders: z.boolean().optional(),
  quiet_recording_warning: z.boolean().optional(),
  prefer_bot_recording: z.boolean().optional(),
  identify_speakers_by_name: z.boolean().optional(),
  auto_stop_notification: z.boolean().optional(),
  record_meeting_video: z.boolean().optional()
})

/** The desktop app's switches that follow a person to another computer. One that was never set has no value. */
export function preferenceRoutes({ records }: BackendParts): Hono<SignedInEnvironment> {
  const preferences = records.of('desktop_preferences')
  const answerFor = (userId: string) => ({ desktop: { meeting: preferences.get(userId)?.meeting ?? {} } })
  return new Hono<SignedInEnvironment>()
    .get('/api/v1/users/user_preference/desktop', (context) => context.json(answerFor(context.get('user').id)))
    .patch('/api/v1/users/user_preference', async (context) => {
      const { id } = context.get('user')
      const { desktop } = await readBody(context, z.strictObject({ desktop: z.strictObject({ meeting: MeetingPreferences }) }))
      // The old switches are spread first, so { detect_meetings: true } patched with {
      // meeting_reminders: false } keeps both. A first patch finds no record, and spreading
      // undefined adds nothing. The schema takes no null, so a switch once set can be changed but
      // not unset.
      preferences.put({ id, meeting: { ...preferences.get(id)?.meeting, ...desktop.meeting } })
      return context.json(answerFor(id))
    })
}

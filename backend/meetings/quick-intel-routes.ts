import { Hono } from 'hono'
import * as z from 'zod'
import type { BackendParts } from '../backend-parts.ts'
import { readBody } from '../http/read-body.ts'
import type { SignedInEnvironment } from '../sign-in/signed-in-environment.ts'
import { findMeeting } from './find-meeting.ts'
import { summaryOf } from './summary-of.ts'
import { transcriptOf, voiceOf } from './transcript.ts'

/** Gives a title and a sentence or two at once, from a transcript of lines such as "Mara: Hello". */
export function quickIntelRoutes(parts: BackendParts): Hono<SignedInEnvironment> {
  return new Hono<SignedInEnvironment>().post('/meeting-quick-intel', async (context) => {
    const { transcript, meetingId } = await readBody(context, z.strictObject({ transcript: z.string().min(1), meetingId: z.string() }))
    const meeting = findMeeting(parts, context.get('user'), meetingId)
    const sentences = transcriptOf(parts.records, meetingId)
    const lines = transcript.split('\n').filter((line) => line.trim() && line !== '[...]')
    const said = lines.map((line, index) => {
      const [, label, text = line] = /^(?:Unknown|([^:]{1,80})): (.*)$/.exec(line) ?? []
      const sentence = sentences.find(({ speaker }) => speaker === label)
      const voice = sentence ? voiceOf(parts.records, meeting, sentence) : { speaker: label ?? null, isBuyer: true }
      return { ...voice, text, startMs: index }
    })
    const { title, quickTake } = summaryOf(parts.records, meeting, said)
    return context.json({ title, summary: quickTake })
  })
}

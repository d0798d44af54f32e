/*
 * Answers a request for a quick look at a meeting with a title and up to two quotes from its
 * stored transcript. It writes nothing: a title found here is just sent, and the meeting keeps its
 * own.
 */
import { Hono } from 'hono'
import * as z from 'zod'
import type { BackendParts } from '../backend-parts.ts'
import { readBody } from '../http/read-body.ts'
import type { SignedInEnvironment } from '../sign-in/signed-in-environment.ts'
import { sentencesIn } from '../language/sentences.ts'
import { summarise } from '../summary/summarise.ts'
import { findMeeting } from './find-meeting.ts'
import { titleFor, UNTITLED } from './name-meeting.ts'
import { spokenIn } from './transcript.ts'

/** Gives a title and two quotes at once. The transcript that comes with the request is the one that is stored here. */
export function quickIntelRoutes(parts: BackendParts): Hono<SignedInEnvironment> {
  return new Hono<SignedInEnvironment>().post('/meeting-quick-intel', async (context) => {
    const { meetingId } = await readBody(context, z.strictObject({ transcript: z.string().min(1), meetingId: z.string() }))
    const meeting = findMeeting(parts, context.get('user'), meetingId)
    const { keyPoints, questions, nextSteps, others } = summarise(sentencesIn(spokenIn(parts.records, meeting)))
    // The first quote is a key point, else a question, else any other sentence; the second is the
    // first next step. Either may be missing and then adds nothing.
    const quotes = [[...keyPoints, ...questions, ...others][0], nextSteps[0]].flatMap((said) =>
      said ? `${said.speaker ?? 'The other side'}: “${said.text}”` : []
    )
    // A title that somebody gave is kept. For an untitled meeting titleFor may find none, which is
    // sent as null.
    const title = meeting.title === UNTITLED ? titleFor(parts.records, meeting) : meeting.title
    return context.json({ title: title ?? null, summary: quotes.join(' ') || null })
  })
}

/*
 * Puts the Recordings object behind two routers. The first serves signed-in people, who create an
 * upload, ask for an address for each part and finally complete it. The second takes the parts and
 * plays the video; it looks at no user and leaves the check of the signed address to Recordings.
 * Both share the same `trouble`, so faults asked for through the development route show up in
 * either.
 */
import { serveStatic } from '@hono/node-server/serve-static'
import { Hono, type Context } from 'hono'
import * as z from 'zod'
import type { BackendParts } from '../backend-parts.ts'
import { Problem } from '../http/problem.ts'
import { readBody } from '../http/read-body.ts'
import { findEditableMeeting } from '../meetings/find-meeting.ts'
import type { SignedInEnvironment } from '../sign-in/signed-in-environment.ts'
import { uploadMisbehaviourSchema } from './upload-trouble.ts'

const CreateBody = z.strictObject({
  meeting_id: z.string(),
  client_recording_id: z.string().min(1),
  media_format: z.enum(['MP4', 'WEBM']),
  file_name: z.string().regex(/^[^/\\]+$/),
  bytes_total: z.int().min(1),
  recording_started_at: z.iso.datetime({ offset: true }),
  duration_ms: z.int().min(0).optional(),
  transcript_offset_ms: z.int().min(0).optional()
})

/**
 * A SHA-256 digest has 32 bytes, which base64 writes as 44 characters, padding included.
 */
const PartBody = z.strictObject({ size_bytes: z.int().min(1), sha256_b64: z.base64().length(44) })

/** What a signed-in app asks in the course of an upload. */
export function recordingRoutes(parts: BackendParts): Hono<SignedInEnvironment> {
  const { recordings } = parts
  const { trouble } = recordings
  // Looking up by user and id together gives another person's recording the same 404 as an unknown
  // one.
  const recordingOf = (context: Context<SignedInEnvironment>) => recordings.find(context.get('user').id, context.req.param('id') ?? '')

  return new Hono<SignedInEnvironment>()
    .basePath('/api/v1/meeting_recordings')
    .use(async (_, next) => {
      // Read on each request, so uploads can be switched off while one is under way.
      if (trouble.isDisabled) throw new Problem(403, 'Uploads are not enabled for this organization')
      await next()
    })
    .post('/', async (context) => {
      const request = await readBody(context, CreateBody)
      await trouble.befall('create')
      const user = context.get('user')
      // Stands before create, so that nothing is stored if this throws.
      findEditableMeeting(parts, user, request.meeting_id)
      return context.json({ recording: await recordings.present(recordings.create(user.id, request)) }, 201)
    })
    .get('/:id', async (context) => {
      await trouble.befall('read')
      return context.json({ recording: await recordings.present(recordingOf(context)) })
    })
    .post('/:id/parts/:number{\\d+}/_presign', async (context) => {
      // The pattern lets only digits through, so Number gives no NaN; 0 still passes and is
      // refused by presign.
      const part = await readBody(context, PartBody)
      return context.json(await recordings.presign(recordingOf(context), Number(context.req.param('number')), part))
    })
    .post('/:id/_complete', async (context) => {
      await trouble.befall('complete')
      return context.json({ recording: await recordings.present(await recordings.complete(recordingOf(context))) })
    })
}

/** The object storage, which knows no users, only signed addresses; and the way to ask for trouble. */
export function storageRoutes({ recordings }: BackendParts): Hono {
  return new Hono()
    .put('/storage/recordings/:id/parts/:number{\\d+}', async ({ req }) => {
      // The raw request is handed on because receivePart needs its headers, its query and its
      // bytes.
      await recordings.receivePart(req.param('id'), Number(req.param('number')), req.raw)
      return new Response()
    })
    .get('/storage/recordings/:id', (context, next) =>
      serveStatic({ path: recordings.videoFile(context.req.param('id'), context.req.raw) })(context, next)
    )
    .post('/development/uploads', async (context) => {
      recordings.trouble.misbehave(await readBody(context, uploadMisbehaviourSchema))
      return context.json({})
    })
}

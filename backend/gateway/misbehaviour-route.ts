import { Hono } from 'hono'
import type { BackendParts } from '../backend-parts.ts'
import { readBody } from '../http/read-body.ts'
import { misbehaviourSchema } from './misbehaviour.ts'

/** Lets tests in another process ask the gateway for trouble. */
export function misbehaviourRoute({ gateway }: BackendParts): Hono {
  return new Hono().post('/development/transcription-gateway', async (context) => {
    gateway.misbehave(await readBody(context, misbehaviourSchema))
    return context.json({})
  })
}

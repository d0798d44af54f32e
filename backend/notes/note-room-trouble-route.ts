import { Hono } from 'hono'
import type { BackendParts } from '../backend-parts.ts'
import { readBody } from '../http/read-body.ts'
import { noteRoomTroubleSchema } from './note-rooms.ts'

/** Lets a developer ask the notes rooms for trouble. */
export function noteRoomTroubleRoute({ noteRooms }: BackendParts): Hono {
  return new Hono().post('/development/note-rooms', async (context) => {
    noteRooms.misbehave(await readBody(context, noteRoomTroubleSchema))
    return context.json({})
  })
}

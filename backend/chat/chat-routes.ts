import { Hono } from 'hono'
import { cors } from 'hono/cors'
import type { BackendParts } from '../backend-parts.ts'
import { notFound, Problem } from '../http/problem.ts'
import { readBody } from '../http/read-body.ts'
import { addressOf } from './chat-rooms.ts'
import { ChatTroubleOrder } from './chat-trouble.ts'

const STATUS_PATH = '/parties/:party/:room/status'

/** What the chat rooms answer over HTTP: whether a reply is running, and a developer's order for trouble. */
export function chatRoomRoutes({ chatRooms }: BackendParts): Hono {
  return (
    new Hono()
      // The page asks by itself, from its own origin. Nothing but the bearer lets anybody in.
      .use(STATUS_PATH, cors({ allowHeaders: ['Authorization'], allowMethods: ['GET'] }))
      .get(STATUS_PATH, (context) => {
        const user = chatRooms.userOf(context.req.header('authorization')?.match(/^Bearer (\S+)$/)?.[1] ?? '')
        if (!user) throw new Problem(401, 'Authentication could not be verified.')
        const address = addressOf(context.req.param('party'), context.req.param('room'))
        if (!address || chatRooms.ownerOf(address) !== user.id) throw notFound('There is no such room')
        return context.json({ is_streaming: chatRooms.conversation(address).room.isStreaming })
      })
      .post('/development/chat-rooms', async (context) => {
        chatRooms.misbehave(await readBody(context, ChatTroubleOrder))
        return context.json({})
      })
  )
}

import type { BackendParts } from '../backend-parts.ts'
import { listObjects } from '../lists/list-objects.ts'
import { ListRequestSchema } from '../lists/list-request-schema.ts'
import type { ServiceHandlers } from '../operations/handlers.ts'

/** Past meetings by occasion. Everybody's record of an occasion is the same meeting here, so each group holds one. */
export function conversationService(parts: BackendParts): ServiceHandlers<'ConversationService'> {
  return {
    listConversationsGrouped: {
      body: ListRequestSchema,
      answer: ({ user, body }) => {
        const { list_data, cursor } = listObjects(parts, user, 'meeting', body)
        return { list_data: list_data.map((entry) => ({ primary_meeting: entry })), cursor }
      }
    }
  }
}

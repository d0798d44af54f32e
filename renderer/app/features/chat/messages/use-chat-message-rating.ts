/*
 * Wraps the request that stores a rating in a mutation, and hands out its promise and its pending
 * state. After a success the cached messages are marked stale, so that they are fetched with the
 * new rating.
 */
import { useMutation, useQueryClient } from '@tanstack/react-query'
import { UserFeedbackService } from '#packages/openapi-client/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'

const ENTITY_TYPE = 'CHAT_MESSAGE'

export type Rating = 'positive' | 'negative'
export type RatingChange = (messageId: string, rating: Rating | null) => void

/** Saves what the user thinks of an answer. `submitRating` rejects when the backend has not taken it. */
export function useChatMessageRating() {
  const queryClient = useQueryClient()
  const { mutateAsync, isPending } = useMutation({
    // `throwOnError` turns a refused request into a rejection, on which callers rely to undo what
    // they have shown.
    mutationFn: ({ messageId, isPositive }: { messageId: string; isPositive: boolean }) =>
      UserFeedbackService.upsertFeedbackApiV1UserFeedbackPost({
        body: { entity_id: messageId, entity_type: ENTITY_TYPE, is_positive: isPositive },
        throwOnError: true
      }),
    // Query keys match by their beginning, so this also reaches keys with further parts after
    // 'chat-messages'.
    onSuccess: () => detach(queryClient.invalidateQueries({ queryKey: ['chat-messages'] }), 'refresh the messages')
  })
  return { submitRating: mutateAsync, isLoading: isPending }
}

/*
 * The words and the centred spinner for a conversation that failed or still loads.
 */
import { Spinner } from '#packages/ui/index.ts'

export const LOAD_FAILURE = "Couldn't load this conversation."

export function ConversationSpinner() {
  return (
    <div className="flex flex-1 items-center justify-center">
      <Spinner />
    </div>
  )
}

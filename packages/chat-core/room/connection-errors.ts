/** What the user reads when there is no connection, whichever step has failed. The log names the step. */
export const NOT_CONNECTED = "Couldn't connect. Please try again."

/** And when there was one. */
export const CONNECTION_LOST = 'Connection lost. Your message may be incomplete. Please try again.'

/** An error of the way to a room, not of the reply. */
export function createChatConnectionError(message: string): Error {
  return Object.assign(new Error(message), { isConnectionError: true })
}

/** Tells whoever waits for a dial that its socket was dropped, and belongs to another step now. */
export function createConnectionAbandonedError(): Error {
  return Object.assign(createChatConnectionError(NOT_CONNECTED), { isAbandoned: true })
}

export function isConnectionAbandonedError(error: unknown): boolean {
  return error instanceof Error && 'isAbandoned' in error
}

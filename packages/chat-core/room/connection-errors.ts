/** An error of the way to a room, not of the reply. */
export function createChatConnectionError(message: string): Error {
  return Object.assign(new Error(message), { isConnectionError: true })
}

/** Tells whoever waits for a dial that its socket was dropped, and belongs to another step now. */
export function createConnectionAbandonedError(message = 'WebSocket closed before it opened'): Error {
  return Object.assign(createChatConnectionError(message), { isAbandoned: true })
}

export function isConnectionAbandonedError(error: unknown): boolean {
  return error instanceof Error && 'isAbandoned' in error
}

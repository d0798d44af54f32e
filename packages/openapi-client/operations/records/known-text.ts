/** A text that is usually one of those listed; the backend may come to send others. */
export type KnownText<Known extends string> = Known | (string & Record<never, never>)

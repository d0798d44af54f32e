import { KeysAhead } from '#packages/ui/index.ts'

/** The chat's script may still be loading when somebody asks for the chat and types. */
export const composerKeys = new KeysAhead('Ask Kiroa')

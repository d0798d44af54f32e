/** @unbuilt Only holds the place of speaker names. */

/** Asks for the permission that speakers' names need, when the main process wants it. */
export function useSpeakerNamesPrompt(): void {}

/** Asks for the permission that speakers' names need, when the main process wants it. */
export function useSpeakerNamesPrompt(): void {}

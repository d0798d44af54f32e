/** @unbuilt Only holds the place of speaker names. */

/** Tells the main process from where speakers' names may be read. */
export function useSpeakerIdentificationFlagSync(): void {}

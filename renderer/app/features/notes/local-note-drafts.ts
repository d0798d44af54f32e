/** @unbuilt Only holds the place of notes. */

/**
 * Sends the newest state of every local note draft to the main process at once, also while an earlier one is being written:
 * the page may be about to go. Settles when all of them are written.
 */
export async function flushAllLocalNoteDraftSaves(): Promise<void> {}

/** Lets go of every loaded draft. */
export function evictAllLocalNoteDrafts(): void {}

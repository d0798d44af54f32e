/** @unbuilt Only holds the place of notes. */

/** Waits until the backend has every edit of the open notes; false when some of them cannot be handed over now. */
export async function handOverUnsentEdits(): Promise<boolean> {
  return true
}

/** Closes every open note. */
export function evictAllCollaborativeDocumentSessions(): void {}

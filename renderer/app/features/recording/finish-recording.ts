/** @unbuilt Only holds the place of the recording. */

/** Ends a running or starting recording the normal way. Settles when all that was said is saved. */
export async function finishRecording(): Promise<void> {}

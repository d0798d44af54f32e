/** @unbuilt Only holds the place of the recording. */

/** Tells the main process how echoes are to be cancelled. */
export function useEchoCancellationFlagSync(): void {}

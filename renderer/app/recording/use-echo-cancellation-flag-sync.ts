/** Tells the main process how echoes are to be cancelled. */
export function useEchoCancellationFlagSync(): void {}

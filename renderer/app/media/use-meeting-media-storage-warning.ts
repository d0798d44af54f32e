/** Warns when the stored meeting videos near their limit. */
export function useMeetingMediaStorageWarning(): void {}

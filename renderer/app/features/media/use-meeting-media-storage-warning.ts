/** @unbuilt Only holds the place of meeting video. */

/** Warns when the stored meeting videos near their limit. */
export function useMeetingMediaStorageWarning(): void {}

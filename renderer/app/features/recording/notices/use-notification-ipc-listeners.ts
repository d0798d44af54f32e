/** @unbuilt Only holds the place of the recording. */

/** Does what the user chose on one of the app's notices. */
export function useNotificationIpcListeners(): void {}

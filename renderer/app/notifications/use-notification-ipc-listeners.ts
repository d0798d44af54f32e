/** Does what the user chose on one of the app's notices. */
export function useNotificationIpcListeners(): void {}

/** The build setting, in a build for users. */
declare const NATIVE_HOST_NAME: string | undefined

interface ExtensionEvent<Payload = void> {
  addListener(listener: (payload: Payload) => void): void
}

interface NativePort {
  postMessage(message: unknown): void
  onMessage: ExtensionEvent<unknown>
  onDisconnect: ExtensionEvent
}

/** The little that the extension asks of the browser. */
declare const chrome: {
  runtime: {
    /** Gone in a page whose extension has been removed or updated. */
    id?: string
    lastError?: unknown
    connectNative(hostName: string): NativePort
    sendMessage(message: unknown): Promise<unknown>
    onMessage: ExtensionEvent<unknown>
    onStartup: ExtensionEvent
  }
  alarms: { create(name: string, schedule: { periodInMinutes: number }): Promise<void>; onAlarm: ExtensionEvent }
}

declare const documentPictureInPicture: { window: Window | null } | undefined

/** Asks the system for screen capture. It cannot be asked yet. */
export function requestScreenCapturePermission(): Promise<void> {
  return Promise.resolve()
}

export function resumeInterruptedMicrophoneRequest(): Promise<void> {
  return Promise.resolve()
}

export function consumePrivacyPaneRelaunch(): boolean {
  return false
}

export function disarmPrivacyPaneRelaunch(): void {}

/** @unbuilt Only holds the place of the recording nub. */

import type { AppWindow } from '#native/shell/app-window.ts'

/** The small recording window that floats over other programs. There is none yet. */
class RecordingNubService {
  setMainWindowFactory(_mainWindow: () => Promise<AppWindow>): void {}

  setCaptureSourceProvider(_provider: { list: () => Promise<unknown[]>; requestPermission: () => Promise<void> }): void {}

  setAlwaysVisible(_isVisible: boolean): void {}
}

export const recordingNubService = new RecordingNubService()

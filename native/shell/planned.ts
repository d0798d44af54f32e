/** @unbuilt Only holds the place of what meeting video asks of the shell. */

import type { Size } from './geometry.ts'
import type { Page } from './page.ts'

// What the app will still ask of the shell, settled ahead so that its parts fit together. Whoever builds one moves it to a file of
// its own, named after it.

/** What a window's page can do besides being loaded. */
export interface WindowExtras {
  /** Of the page; 1 unless the user changed it. */
  zoomFactor(): Promise<number>
}

/** What the system does with files and folders for the user. */
export interface Files {
  /** Opens it with the program that the user has for it; a folder opens in the file manager. */
  open(path: string): Promise<void>
  /** Shows it selected in its folder. */
  reveal(path: string): Promise<void>
}

/** What the screen lock tells, beside sleeping and waking. */
export interface PowerExtras {
  on(event: 'lock-screen' | 'unlock-screen', listener: () => void): this
}

/** What can be recorded as video, and the answer to a page that asks for it. */
export interface CaptureSources {
  list(options: { kinds: readonly ('window' | 'screen')[]; thumbnailSize: Size; withIcons: boolean }): Promise<readonly CaptureSource[]>
  /** Decides on every `getDisplayMedia` of a page; without an answer it is refused. */
  setRequestHandler(decide: (request: DisplayRequest) => Promise<CaptureSource | undefined>): void
}

export interface CaptureSource {
  /** Begins with "window:" and the window's number, or with "screen:". */
  id: string
  name: string
  /** Pictures as PNG data. */
  thumbnail: Uint8Array
  icon?: Uint8Array
  /** Which display a screen stands for. */
  displayId?: string
}

export interface DisplayRequest {
  page: Page
  isMainFrame: boolean
  wantsVideo: boolean
  wantsAudio: boolean
}

/** Lets the user choose a folder, beginning at `start`; answers nothing when they choose none. */
export type ShowFolderDialog = (options: { title: string; start?: string }) => Promise<string | undefined>

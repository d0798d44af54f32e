/** @unbuilt Only holds the place of menus, capture and updates. */

import type { AppWindow } from './app-window.ts'
import type { Size } from './geometry.ts'
import type { Page } from './page.ts'

// What the app will still ask of the shell, settled ahead so that its parts fit together. Whoever builds one moves it to a file of
// its own, named after it. Tray, menus, jump list and dock are kept as state: nothing here draws them.

/** What a window's page can do besides being loaded. */
export interface WindowExtras {
  reloadPage(options: { ignoresCache: boolean }): Promise<void>
  /** Of the page; 1 unless the user changed it. */
  zoomFactor(): Promise<number>
  /** Has the mouse go on dragging a file out of the page, with this picture as PNG data. */
  startDrag(file: { path: string; icon: Uint8Array }): void
}

/** The app among the other programs of the desktop. */
export interface AppExtras {
  /** The window that has the keyboard, if it is one of the app's. */
  focusedWindow(): AppWindow | undefined
  /** macOS: shows the app's windows again after the user has hidden the whole app. */
  show(): void
  /** macOS: comes forward, even over the program that the user is in. */
  focus(): void
  /** Replaces the application menu. */
  setMenu(menu: readonly MenuItem[]): void
  /** Windows. */
  setJumpList(tasks: readonly JumpListTask[]): void
}

/** The app's place in the macOS dock, besides its picture. */
export interface DockExtras {
  setMenu(menu: readonly MenuItem[]): void
}

/** What the system does with files and folders for the user. */
export interface Files {
  /** Opens it with the program that the user has for it; a folder opens in the file manager. */
  open(path: string): Promise<void>
  /** Shows it selected in its folder. */
  reveal(path: string): Promise<void>
  /** The picture that the system shows for it, as PNG data. */
  icon(path: string, size: number): Promise<Uint8Array>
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

/** One entry of a menu: of the application, of the tray or of the dock. */
export interface MenuItem {
  /** An ordinary entry unless said otherwise; a header is a line of text over what follows. */
  type?: 'separator' | 'header' | 'radio'
  label?: string
  /** A second line, where menus have one. */
  sublabel?: string
  /** Path of a picture beside the label, or the picture itself as a data URL. */
  icon?: string
  isEnabled?: boolean
  isVisible?: boolean
  isChecked?: boolean
  /** Keys that choose the entry from anywhere in the app, also while it is invisible, such as "Control+Shift+Alt+D". */
  accelerator?: string
  /** An entry that every program has, with the system's own label, keys and effect. */
  role?: MenuRole
  submenu?: readonly MenuItem[]
  click?: () => void
}

export type MenuRole =
  | 'about'
  | 'services'
  | 'hide'
  | 'hideOthers'
  | 'unhide'
  | 'quit'
  | 'close'
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'pasteAndMatchStyle'
  | 'delete'
  | 'selectAll'
  | 'toggleDeveloperTools'
  | 'resetZoom'
  | 'zoomIn'
  | 'zoomOut'
  | 'toggleFullScreen'
  | 'minimize'
  | 'zoom'
  | 'front'
  | 'windowList'

/** The app's entry in the menu bar or the notification area. */
export interface Tray {
  /** Path of the picture, or the picture itself as a data URL. */
  icon: string
  /** Text beside the picture, which only macOS has. */
  title: string
  toolTip: string
  menu: readonly MenuItem[]
  on(event: 'click', listener: () => void): this
  destroy(): void
}

/** A command in the menu of the app's taskbar button on Windows, which starts the program once more. */
export interface JumpListTask {
  program: string
  arguments: string
  title: string
  description: string
  /** The program or file whose picture at `iconIndex` stands beside the title. */
  iconPath: string
  iconIndex: number
}

/** Lets the user choose a folder, beginning at `start`; answers nothing when they choose none. */
export type ShowFolderDialog = (options: { title: string; start?: string }) => Promise<string | undefined>

/** Keeps the installed app up to date from a release feed. */
export interface UpdateClient {
  feedChannel: 'latest' | 'canary'
  takesPrereleases: boolean
  downloadsByItself: boolean
  installsOnQuit: boolean
  /** Answers the version that is offered, if there is one. */
  check(): Promise<string | undefined>
  /** Quits the app, installs what was downloaded and starts the new version. */
  quitAndInstall(): void
  on(event: 'checking' | 'not-available', listener: () => void): this
  on(event: 'available' | 'downloaded', listener: (update: { version: string; releaseNotes: string | null }) => void): this
  on(event: 'progress', listener: (progress: { percent: number; bytesPerSecond: number; transferred: number; total: number }) => void): this
  on(event: 'error', listener: (error: Error) => void): this
}

import type { Image } from '../image.ts'

/** One entry of a menu: of the application, of the tray or of the dock. */
export interface MenuItem {
  /** An ordinary entry unless said otherwise; a header is a line of text over what follows. */
  type?: 'separator' | 'header' | 'radio'
  label?: string
  /** A second line, where menus have one. */
  sublabel?: string
  icon?: Image
  isEnabled?: boolean
  isVisible?: boolean
  isChecked?: boolean
  /** Keys that choose the entry, also while it is invisible, such as "Control+Shift+Alt+D". */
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

export const SEPARATOR: MenuItem = { type: 'separator' }

import type { MenuItem } from '../menus/menu-item.ts'

export interface TrayContent {
  /** Text beside the picture, which only macOS draws. */
  title: string
  toolTip: string
  menu: readonly MenuItem[]
}

import type { MenuItem } from './menus/menu-item.ts'

/** The app's place in the macOS dock. It is kept, but not drawn. */
export const dock = {
  /** Path of the picture; the app's own when there is none. */
  icon: undefined as string | undefined,
  /** A short text on the picture; none when it is empty. */
  badge: '',
  menu: [] as readonly MenuItem[],
  /** A regular app has a dock icon and a menu bar, which a floating panel could take from it. */
  activationPolicy: undefined as 'regular' | undefined,

  setIcon(path: string): void {
    this.icon = path
  }
}

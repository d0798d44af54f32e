/** The app's place in the macOS dock. It is kept, but not drawn. */
export const dock = {
  /** Path of the picture; the app's own when there is none. */
  icon: undefined as string | undefined,

  setIcon(path: string): void {
    this.icon = path
  }
}

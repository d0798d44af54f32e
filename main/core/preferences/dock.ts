/** The app's place in the macOS dock. Nothing draws it; what it would show is kept here. */
export const dock = {
  icon: undefined as string | undefined,

  setIcon(path: string): void {
    this.icon = path
  }
}

/** Shows the keyboard's focus where a border in the focus colour would not stand out. */
export const FOCUS_RING =
  'outline-none focus-visible:ring-2 focus-visible:ring-(--border-focus) focus-visible:ring-offset-2 focus-visible:ring-offset-(--background-primary)'

/** How long a test waits for something that a machine without other work does within a second or two. */
export const PATIENCE_MS = 60_000

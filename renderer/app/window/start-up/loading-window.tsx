import type { ReactNode } from 'react'

/** Fills the window while something is loading. It shows only when that takes a moment, so a quick start does not flicker. */
export function LoadingWindow({ children }: { children: ReactNode }) {
  return <div className="appears-late grid h-screen place-items-center text-secondary">{children}</div>
}

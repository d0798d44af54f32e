import type { LiveViewSync } from './live-view-sync.ts'

interface Signals {
  window: EventTarget
  document: EventTarget & { visibilityState: string }
}

/** Lets a sync look at once when the network or the user comes back. The answer ends that. */
export function bindEnvironmentSignals({ sync, signals }: { sync: Pick<LiveViewSync, 'nudge'>; signals: Signals }): () => void {
  const onOnline = () => sync.nudge('online')
  const onVisibilityChange = () => signals.document.visibilityState === 'visible' && sync.nudge('visible')
  signals.window.addEventListener('online', onOnline)
  signals.document.addEventListener('visibilitychange', onVisibilityChange)
  return () => {
    signals.window.removeEventListener('online', onOnline)
    signals.document.removeEventListener('visibilitychange', onVisibilityChange)
  }
}

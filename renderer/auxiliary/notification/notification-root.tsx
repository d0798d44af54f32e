import { useSyncExternalStore } from 'react'
import type { NotificationWindowData } from '#shared/windows/notification-record.ts'
import { NotificationCard } from './notification-card.tsx'

/** The page is loaded ahead of its notice, which then arrives as the part of its address behind "#". */
export function NotificationRoot() {
  const data = parseNotificationData(useSyncExternalStore(followFragment, () => location.hash))
  return data && <NotificationCard data={data} />
}

function followFragment(onChange: () => void): () => void {
  window.addEventListener('hashchange', onChange)
  return () => window.removeEventListener('hashchange', onChange)
}

function parseNotificationData(fragment: string): NotificationWindowData | undefined {
  try {
    return JSON.parse(decodeURIComponent(fragment.slice(1))) as NotificationWindowData
  } catch {
    return undefined
  }
}

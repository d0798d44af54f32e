/*
 * Mounts the matched page through the outlet, with the update listener, the prompt toasts and the
 * live region beside it, where a change of page doesn't unmount them.
 */
import { Outlet } from '@tanstack/react-router'
import { LiveRegion } from '#packages/ui/index.ts'
import { SyncChatPromptToasts } from '../../features/texts/text-sync-slots.tsx'
import { UpdateListener } from '../../features/updates/update-listener.tsx'
import { useRouteInteractiveMark } from './use-route-interactive-mark.ts'

/** What every page has around it, signed in or not. */
export function RootComponent() {
  useRouteInteractiveMark()
  return (
    <>
      <Outlet />
      <UpdateListener />
      <SyncChatPromptToasts />
      <LiveRegion />
    </>
  )
}

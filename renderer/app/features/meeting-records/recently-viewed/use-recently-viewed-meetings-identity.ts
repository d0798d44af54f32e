import { useLayoutEffect } from 'react'
import { useCurrentUser } from '../../../base/session/session-provider.tsx'
import { useRecentlyViewedMeetingsStore } from './recently-viewed-meetings-store.ts'

/** Binds the list of recently viewed meetings to the signed-in user, before the sidebar is first seen. */
export function useRecentlyViewedMeetingsIdentity(): void {
  const { id, organization_id } = useCurrentUser()
  const initializeIdentity = useRecentlyViewedMeetingsStore((store) => store.initializeIdentity)
  useLayoutEffect(() => initializeIdentity(`${organization_id}:${id}`), [initializeIdentity, organization_id, id])
}

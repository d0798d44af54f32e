import { queryOptions, useQuery } from '@tanstack/react-query'
import type { PhotonReadinessResult } from '#shared/texts/connection.ts'
import { PHOTON_READINESS_QUERY_KEY } from '../query-keys.ts'

export type ReadinessState = PhotonReadinessResult['state']

export const photonReadinessQueryOptions = queryOptions({
  queryKey: PHOTON_READINESS_QUERY_KEY,
  queryFn: () => window.desktopBridge.imessage.getPhotonReadiness(),
  staleTime: 0
})

/** Whether the Messages database can be read. Asking touches it, so nobody asks before the user has begun the setup. */
export function usePhotonReadiness({ enabled }: { enabled: boolean }) {
  return useQuery({ ...photonReadinessQueryOptions, enabled })
}

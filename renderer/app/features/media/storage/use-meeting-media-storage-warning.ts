/*
 * Turns the end of a capture into at most one toast. A 'stopped' event fetches the usage,
 * `warnIfFull` rates it against the limit, and the toast's button closes it and opens the storage
 * settings. The fetched usage also lands in the query cache, where others that use
 * `storageUsageQuery` find it.
 */
import { useQueryClient } from '@tanstack/react-query'
import { useNavigate } from '@tanstack/react-router'
import { translate } from '#packages/i18n/index.ts'
import { dismissToast, toast } from '#packages/ui/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { useMeetingMediaEvents } from '../use-meeting-media-events.ts'
import { useMeetingMediaPocAvailability } from '../use-meeting-media-poc-availability.ts'
import { formatStorageBytes } from './format-storage-bytes.ts'
import { storageUsageQuery } from './local-video-queries.ts'
import { getMeetingMediaStorageLimitGb, storageLevel } from './storage-limit.ts'

/**
 * With a fixed id a later warning replaces the one on display, and the button can dismiss it by
 * name.
 */
const WARNING_TOAST_ID = 'meeting-media-storage-warning'
const WARNING_DURATION_MS = 10_000

/** Warns after each capture when the stored meeting videos near their limit. */
export function useMeetingMediaStorageWarning(): void {
  const queryClient = useQueryClient()
  const navigate = useNavigate()

  function openStorageSettings(): void {
    dismissToast(WARNING_TOAST_ID)
    detach(navigate({ to: '/settings/recording', hash: 'meetingVideoStorage', hashScrollIntoView: { block: 'center' } }), 'open a setting')
  }

  useMeetingMediaEvents(useMeetingMediaPocAvailability(), (event) => {
    if (event.type !== 'stopped') return
    // The query's own stale time would allow an answer from before this capture, so it is set to 0
    // here. If the fetch fails, there is no warning.
    queryClient.fetchQuery({ ...storageUsageQuery, staleTime: 0 }).then(
      ({ usedBytes }) => warnIfFull(usedBytes, openStorageSettings),
      () => {}
    )
  })
}

function warnIfFull(usedBytes: number, onFreeUp: () => void): void {
  // Read at the time of the warning, so a limit changed since the last render counts.
  const limitGb = getMeetingMediaStorageLimitGb()
  const level = storageLevel(usedBytes, limitGb)
  if (level === 'ok') return
  // With 4,000,000,000 bytes and a limit of 5, the title is the milder one and the text says "4.0
  // GB of 5 GB".
  toast({
    id: WARNING_TOAST_ID,
    variant: 'warning',
    duration: WARNING_DURATION_MS,
    title:
      level === 'over'
        ? translate('desktop:meetingMediaStorage.toastOverTitle', 'Meeting videos are over your storage limit')
        : translate('desktop:meetingMediaStorage.toastWarningTitle', 'Meeting video storage is almost full'),
    description: translate('desktop:meetingMediaStorage.toastDescription', '{{used}} of {{limit}} used on this device.', {
      used: formatStorageBytes(usedBytes),
      limit: `${limitGb} GB`
    }),
    action: { label: translate('desktop:meetingMediaStorage.freeUp', 'Free up space'), onClick: onFreeUp }
  })
}

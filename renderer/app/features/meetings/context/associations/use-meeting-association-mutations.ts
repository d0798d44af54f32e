/*
 * Wraps three backend calls that link, unlink or create records for one meeting. Each runs through
 * change, which counts it as running, refreshes the meeting queries and turns a failure into a
 * toast. Callers therefore learn the outcome from the toast, the returned value and the refreshed
 * data, not from a rejection.
 */
import { useState } from 'react'
import { apiClient, queryClient } from '#packages/openapi-client/index.ts'
import { toast } from '#packages/ui/index.ts'
import type { CrmEntityType } from '../../../../base/records/use-crm-search.ts'
import { getEntityLabel } from './association-lists.ts'

/**
 * The relationship used when the caller names none. A contact added here becomes an invitee.
 */
const RELATIONSHIP_MAP: Record<CrmEntityType, string> = {
  account: 'dca__meeting__to__account',
  contact: 'dca__meeting__to__invitee_contact',
  pipeline: 'dca__meeting__to__pipeline'
}

/** Links CRM records to a meeting and unlinks them. No operation rejects: each tells the user of its own failure. */
export function useMeetingAssociationMutations({ meetingId }: { meetingId: string }) {
  const create = apiClient.DomainCrmAssociationsService.useCreateDomainCrmAssociation()
  const remove = apiClient.DomainCrmAssociationsService.useDeleteDomainCrmAssociation()
  const createContact = apiClient.CalendarService.useCreateAndAssociateContactToMeeting()
  // A count and not a flag, because changes can overlap: the first to finish must not end the busy
  // state of the second.
  const [runningCount, setRunningCount] = useState(0)
  const [optimisticallyRemovedIds, setRemovedIds] = useState<ReadonlySet<string>>(new Set())

  /** Makes a change and waits until the meeting shows it. */
  async function change<Answer>(request: () => Promise<Answer>, failure: string): Promise<Answer | undefined> {
    setRunningCount((count) => count + 1)
    try {
      const answer = await request()
      // Matches the queries whose key starts with "meeting", also those not on screen. It is
      // awaited so that the caller goes on only after the refetch.
      await queryClient.invalidateQueries({ queryKey: ['meeting'], refetchType: 'all' })
      return answer
    } catch {
      toast({ variant: 'destructive', description: failure })
      return undefined
    } finally {
      // Runs after success and failure alike, and works from the latest count, since other changes
      // may have altered it meanwhile.
      setRunningCount((count) => count - 1)
    }
  }

  const pathOf = (entityType: CrmEntityType, entityId: string, relationship = RELATIONSHIP_MAP[entityType]) => ({
    from_object_type: 'meeting',
    from_object_id: meetingId,
    to_object_type: entityType,
    to_object_id: entityId,
    rel_type: relationship
  })

  async function addAssociation(entityType: CrmEntityType, entityId: string): Promise<void> {
    const body = { attribution_state: 'PROCESSED_SELECTED', attribution_source: 'USER_SELECTION' } as const
    await change(() => create.mutateAsync({ path: pathOf(entityType, entityId), body }), `Failed to add ${getEntityLabel(entityType)}`)
  }

  async function removeAssociation(entityType: CrmEntityType, entityId: string, relationship?: string): Promise<void> {
    // Hides the record at once. A new set is made each time because React compares state by
    // identity.
    setRemovedIds((ids) => new Set([...ids, entityId]))
    // A contact linked as attendee or organizer needs its own relationship passed in, or the path
    // would name the invitee one.
    const path = pathOf(entityType, entityId, relationship)
    await change(() => remove.mutateAsync({ path }), `Failed to remove ${getEntityLabel(entityType)}`)
    // Reached after a failure too, as change does not reject, so the record then reappears. After
    // a success the refetch has come first, which keeps the record from flashing back.
    setRemovedIds((ids) => new Set([...ids].filter((id) => id !== entityId)))
  }

  async function createContactFromAttendee(email: string): Promise<boolean> {
    const answer = await change(
      () => createContact.mutateAsync({ path: { meeting_id: meetingId }, body: { email } }),
      'Failed to create contact'
    )
    if (answer) toast({ description: answer.contact_was_created ? 'Contact created' : 'Existing contact linked' })
    // True also when an existing contact was linked rather than a new one created.
    return answer !== undefined
  }

  return { addAssociation, removeAssociation, createContactFromAttendee, isMutating: runningCount > 0, optimisticallyRemovedIds }
}

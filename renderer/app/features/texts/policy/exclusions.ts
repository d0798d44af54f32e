/*
 * Works out from the sync policy who is excluded, what to call them, and which excluded lists have
 * a problem. Exclusions are split by type into ids, the ids are looked up in two separate queries,
 * and the answers are joined back to them by id. The hooks do the reading, while the plain
 * functions decide what an answer means.
 */
import type { ListAnswer, RecordEntry } from '#packages/list-filter/index.ts'
import type { DomainObjectList } from '#packages/openapi-client/operations/index.ts'
import type { OwnerSyncPolicy, SyncExclusion } from '#shared/texts/sync-policy.ts'
import { extractNames, useContactNamesQuery, useExcludedListRecords } from './record-names.ts'

export type SubjectType = SyncExclusion['subject_type']
export type SubjectLabel = { state: 'found'; name: string } | { state: 'loading' | 'error' | 'missing' }
/** Why the backend can't tell who is on an excluded list. */
export type ListProblem = 'missing' | 'inactive'

/**
 * The state of one lookup, in the same shape for contacts and lists.
 */
interface NameLookup {
  names: ReadonlyMap<string, string> | undefined
  isLoading: boolean
  isError: boolean
}

/**
 * An exclusion with an end time no longer counts. Without a policy the result is empty.
 */
export function exclusionsInForce(policy: OwnerSyncPolicy | undefined): SyncExclusion[] {
  return policy?.owner_policy.exclusions.filter(({ ended_at }) => ended_at === null) ?? []
}

/**
 * Each id comes once, in order of first appearance, even if several exclusions name it.
 */
export function subjectIds(exclusions: SyncExclusion[], type: SubjectType): string[] {
  return [...new Set(exclusions.filter(({ subject_type }) => subject_type === type).map(({ subject_id }) => subject_id))]
}

export function activeListIds(exclusions: SyncExclusion[]): string[] {
  return subjectIds(exclusions, 'contact_list')
}

/**
 * A name that is known wins over loading and failure, so a refresh doesn't hide it. "Missing" is
 * left for a lookup that has finished without error and has no name for the id.
 */
export function resolveSubjectLabel({ id, names, isLoading, isError }: NameLookup & { id: string }): SubjectLabel {
  const name = names?.get(id)
  if (name) return { state: 'found', name }
  if (isLoading) return { state: 'loading' }
  return { state: isError ? 'error' : 'missing' }
}

/** What is known of the name of each excluded contact and list, by its id. */
export function useExclusionSubjectLabels(exclusions: SyncExclusion[]): Map<string, SubjectLabel> {
  const contacts = useContactNamesQuery(subjectIds(exclusions, 'contact'))
  const lists = useExcludedListRecords(activeListIds(exclusions))
  // Placeholder data counts as loading for contacts: an id just added would otherwise read as
  // missing until its own answer came.
  const lookups: Record<SubjectType, NameLookup> = {
    contact: {
      names: extractNames(contacts.data, 'display_name'),
      isLoading: contacts.isLoading || contacts.isPlaceholderData,
      isError: contacts.isError
    },
    contact_list: { names: extractNames(lists.data, 'name'), isLoading: lists.isLoading, isError: lists.isError }
  }
  return new Map(exclusions.map(({ subject_id: id, subject_type }) => [id, resolveSubjectLabel({ id, ...lookups[subject_type] })]))
}

/**
 * Leaves out every subject whose name isn't found, whatever the reason.
 */
export function useExclusionSubjectNames(exclusions: SyncExclusion[]): Map<string, string> {
  const labels = [...useExclusionSubjectLabels(exclusions)]
  return new Map(labels.flatMap(([id, label]) => (label.state === 'found' ? [[id, label.name] as const] : [])))
}

/**
 * A list absent from the answer is missing, and one with the status INACTIVE is inactive. Any
 * other status gives no entry, so an empty map means no problem was found.
 */
export function classifyExcludedLists(listIds: string[], answer: ListAnswer<RecordEntry<DomainObjectList>>): Map<string, ListProblem> {
  const problems = new Map<string, ListProblem>()
  for (const id of listIds) {
    const list = answer.list_data.find(({ data }) => data.id === id)?.data
    if (!list) problems.set(id, 'missing')
    else if (list.processing_status === 'INACTIVE') problems.set(id, 'inactive')
  }
  return problems
}

export function useExcludedListProblems(exclusions: SyncExclusion[]): Map<string, ListProblem> {
  const listIds = activeListIds(exclusions)
  const { data } = useExcludedListRecords(listIds)
  // Until there is an answer no list is reported, as all of them would otherwise look missing.
  return data ? classifyExcludedLists(listIds, data) : new Map()
}

import type { FieldReference, FilterSpec } from './filter-spec.ts'
import type { ObjectIdentifier } from './object-identifier.ts'

export interface OrderedSorter {
  field: FieldReference
  order: 'asc' | 'desc'
}

export interface SortingSpec {
  primary_object_identifier: ObjectIdentifier
  /** The first decides; the next ones order what it leaves equal. */
  ordered_sorters: OrderedSorter[]
}

/** The page of a list that a request asks for. */
export interface ListCursor {
  /** From 1, which is also meant when it is absent. */
  page_index?: number
  page_size: number
}

/** The page of a list that an answer holds. */
export interface AnswerCursor {
  page_index: number
  has_more: boolean
  total_page_number?: number
}

/** A relationship whose records come along with each record of a list; or a field of ids, with the relationships behind it. */
export type RelatedObjectField =
  { relationship_id: string; field: { path: string[] } } | { path: string[]; fetch_relationship_ids: string[] }

/** What every filtered list of the backend is asked with. */
export interface ListRequest {
  /** Chooses one of the backend's ways to carry out the request. */
  use_corvath_db?: boolean
  /** Asks for this one record. */
  record_id?: string
  filter_spec?: FilterSpec
  sorting_spec?: SortingSpec
  ordered_object_fields?: RelatedObjectField[]
  /** False leaves out what only a full view of the record shows. */
  hydrate_ui_fields?: boolean
  cursor?: ListCursor
}

/** A record in a list, with the related records that were asked for, by relationship. */
export interface RecordEntry<Data, Related = RelatedRecords> {
  data: Data
  related_records?: Related
  /** Whether the signed-in user may change the record. */
  is_editable?: boolean
}

/** Records by the relationship that leads to them. */
export interface RelatedRecords {
  [relationshipId: string]: RecordEntry<{ id: string }>[]
}

export interface ListAnswer<Entry> {
  list_data: Entry[]
  cursor?: AnswerCursor
}

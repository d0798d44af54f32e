import type { ObjectIdentifier } from '#packages/list-filter/index.ts'
import type { KnownText } from './known-text.ts'

export interface AiRecFilter {
  /** Record ids by the name of their type. */
  record_ids_by_identifier: Record<string, string[]>
  statuses: string[]
  operations: string[]
}

/** A suggestion of the backend, such as to link an account to a meeting. */
export interface AiRecommendation {
  kind: { operation: KnownText<'ASSOCIATE'> }
  source_record?: RecommendedRecord | null
  target_record?: RecommendedRecord | null
}

export interface RecommendedRecord {
  record_id: string
  identifier: ObjectIdentifier
}

import type { ObjectIdentifier } from '#packages/list-filter/index.ts'
import type { KnownText } from './known-text.ts'

/** Which fields of a type of records, and of the records related to it, a list can be filtered and sorted by. */
export interface ObjectViewSchema {
  root_object_identifier: ObjectIdentifier
  /** By id. */
  field_descriptors: Record<string, FieldDescriptor>
  /** By id. */
  relationships: Record<string, SchemaRelationship>
  objects: Record<string, { object_identifier: ObjectIdentifier; icon_name?: string | null }>
  filter_rows: SchemaRowNode
  sort_rows: SchemaRowNode
}

export interface FieldDescriptor {
  /** The type of the records that hold the field; for a reference, that of the records it points to. */
  object_identifier: ObjectIdentifier
  field_identity: { kind: KnownText<'standard'>; path: string[] }
  /** Any other type is read as text. */
  field_type: KnownText<
    | 'DEFAULT_ENUM'
    | 'OBJECT_REFERENCE'
    | 'SINGLE_SELECT'
    | 'MULTI_SELECT'
    | 'STAGE_LIST'
    | 'OPPORTUNITY_PIPELINE'
    | 'NUMERIC'
    | 'PERCENT'
    | 'CURRENCY'
    | 'TIMESTAMP'
    | 'LOCAL_DATE'
    | 'TIME_OF_DAY'
    | 'LOCAL_TIME_OF_DAY'
    | 'BOOLEAN_CHECKBOX'
  >
  display_name?: string | null
  icon_name?: string | null
  is_list?: boolean | null
  enum_values?: { value: string; display_name?: string | null }[] | null
  select_list_id?: string | null
  /** The select lists of a stage field, by application code. */
  select_list_ids?: Record<string, string[]> | null
}

export interface SchemaRelationship {
  target_object_identifier: ObjectIdentifier
  display_name?: string | null
  icon_name?: string | null
}

/** A group of fields: those of a related record, or a part of the same one. */
export interface SchemaRowNode {
  field_descriptor_ids?: string[] | null
  children?: SchemaRowNode[] | null
  relationship_id?: string | null
  /** A way over several relationships, the first one outermost. */
  relationship_ids?: string[] | null
  related_object_identifier?: ObjectIdentifier | null
  nested_object_type?: string | null
  display_name?: string | null
  icon_name?: string | null
}

/*
 * Describes with zod what a list request may contain, from its nested filter to its sorters and
 * paging. Small schemas for objects, fields and dates come first and are then combined into the
 * filter and the whole request. The objects are strict, so an unknown key is refused instead of
 * dropped. The operator selects the schema of the value, and matchesFilter leans on that when it
 * casts the operand of BETWEEN to a date range.
 */
import * as z from 'zod'
import type { ListFilter, ListRequest } from '#packages/list-filter/index.ts'

const ObjectIdentifier = z.discriminatedUnion('object_kind', [
  z.strictObject({ object_kind: z.literal('STANDARD'), object_name: z.string() }),
  z.strictObject({ object_kind: z.literal('CUSTOM'), object_id: z.string(), organization_id: z.string() })
])

const Path = z.strictObject({ path: z.array(z.string()).min(1) })

const FieldReference = z.union([
  Path,
  z.strictObject({
    relationship_id: z.string(),
    // A getter, because the constant has no value yet while its own initializer runs; a plain
    // property would throw here. It lets a reference pass through several relationships before it
    // ends in a path.
    get field() {
      return FieldReference
    }
  })
])

const relativeDate = {
  unit: z.enum(['DAY', 'WEEK', 'MONTH', 'QUARTER', 'YEAR']),
  offset: z.int(),
  boundary: z.enum(['START', 'END'])
}

/**
 * A time stamp needs Z or an offset such as +02:00. A bare date passes too and is later read as a
 * local day.
 */
const time = z.union([z.iso.datetime({ offset: true }), z.iso.date()])
const RelativeDate = z.strictObject({ filter_value_type: z.literal('relative_date'), ...relativeDate })
/**
 * Both ends are of one kind: a fixed start with a relative end matches neither member and is
 * refused.
 */
const DateRange = z.union([
  z.strictObject({ filter_value_type: z.literal('date_range'), start: time, end: time }),
  z.strictObject({ filter_value_type: z.literal('date_range'), start: z.strictObject(relativeDate), end: z.strictObject(relativeDate) })
])

const single = z.union([z.string(), z.number(), z.boolean()])
const leaf = { filter_type: z.literal('VALUE'), field: FieldReference }

/** Each operator takes values of its own kind. */
const ValueFilter = z.discriminatedUnion('operator', [
  z.strictObject({ ...leaf, operator: z.enum(['EQ', 'NE']), value: single }),
  z.strictObject({ ...leaf, operator: z.enum(['GT', 'GTE', 'LT', 'LTE']), value: z.union([z.string(), z.number(), RelativeDate]) }),
  z.strictObject({ ...leaf, operator: z.enum(['IN', 'NIN']), value: z.array(single) }),
  z.strictObject({ ...leaf, operator: z.enum(['CONTAINS', 'NCONTAINS']), value: z.union([single, z.array(single)]) }),
  z.strictObject({ ...leaf, operator: z.enum(['STARTS_WITH', 'ENDS_WITH']), value: z.string() }),
  z.strictObject({ ...leaf, operator: z.literal('BETWEEN'), value: DateRange }),
  z.strictObject({ ...leaf, operator: z.enum(['BLANK', 'NBLANK']), value: z.null().optional() })
])

/**
 * The lazy wrappers put off reading the constant until a filter is parsed. A composite has exactly
 * one of all_of and any_of, since strictness refuses both together; matchesFilter takes any_of for
 * granted once all_of is absent.
 */
const Filter: z.ZodType<ListFilter> = z.union([
  ValueFilter,
  z.strictObject({ filter_type: z.literal('COMPOSITE'), all_of: z.lazy(() => z.array(Filter)) }),
  z.strictObject({ filter_type: z.literal('COMPOSITE'), any_of: z.lazy(() => z.array(Filter)) })
])

/** What every filtered list of the backend may be asked with. */
export const ListRequestSchema: z.ZodType<ListRequest> = z.strictObject({
  use_corvath_db: z.boolean().optional(),
  record_id: z.string().optional(),
  filter_spec: z.strictObject({ primary_object_identifier: ObjectIdentifier, filter: Filter }).optional(),
  sorting_spec: z
    .strictObject({
      primary_object_identifier: ObjectIdentifier,
      ordered_sorters: z.array(z.strictObject({ field: FieldReference, order: z.enum(['asc', 'desc']) }))
    })
    .optional(),
  ordered_object_fields: z
    .array(
      z.union([
        z.strictObject({ relationship_id: z.string(), field: Path }),
        z.strictObject({ path: z.array(z.string()), fetch_relationship_ids: z.array(z.string()) })
      ])
    )
    .optional(),
  hydrate_ui_fields: z.boolean().optional(),
  cursor: z.strictObject({ page_index: z.int().min(1).optional(), page_size: z.int().min(1).max(10_000) }).optional()
})

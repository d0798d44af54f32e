/*
 * Shows an item's fields as a compact list of labels and values. `AgentFieldValue` picks the form:
 * a dash for an empty field, badges for people, and otherwise an agreement line followed by the
 * text.
 */
import { CircleCheck } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'
import type { FieldView } from '#packages/live-insights/index.ts'
import { Badge, FieldList, FieldListItem } from '#packages/ui/index.ts'

/**
 * An explicit false in `agreed` is an answer as well, so a field without values but with `agreed:
 * false` counts as filled and reads "Not agreed".
 */
export function isFilled({ values, agreed }: FieldView): boolean {
  return values.length > 0 || agreed !== null
}

export function AgentFieldList({ fields }: { fields: FieldView[] }) {
  if (fields.length === 0) return null
  return (
    <FieldList density="compact">
      {fields.map((field) => (
        <FieldListItem
          key={field.key}
          label={field.label}
          density="compact"
          disabled
          className="h-auto grid-cols-[min(9rem,28%)_minmax(0,1fr)]"
          valueClassName="px-0 py-1"
        >
          <AgentFieldValue field={field} />
        </FieldListItem>
      ))}
    </FieldList>
  )
}

function AgentFieldValue({ field }: { field: FieldView }) {
  const { kind, values, isList, agreed } = field
  // Comes first, so that the branches below deal only with filled fields. The dash is hidden from
  // screen readers, which get the words instead.
  if (!isFilled(field)) {
    return (
      <span className="text-placeholder">
        <span aria-hidden>—</span>
        <span className="sr-only">{translate('desktop:liveAssist.field.empty', 'Not captured yet')}</span>
      </span>
    )
  }
  // Names may repeat, so the index serves as the key.
  if (kind === 'person') {
    return (
      <div className="flex min-w-0 flex-wrap gap-1">
        {values.map((name, index) => (
          <Badge key={index} variant="neutral" className="h-auto min-h-5 whitespace-normal wrap-anywhere">
            {name}
          </Badge>
        ))}
      </div>
    )
  }
  // `agreed` has three states: true and false each have their own line, and null shows none,
  // leaving just the values.
  return (
    <div className="min-w-0 wrap-anywhere">
      {agreed === true && (
        <p className="flex items-center gap-1.5">
          <CircleCheck aria-hidden className="size-3.5 text-success" />
          {translate('desktop:liveAssist.field.agreed', 'Agreed')}
        </p>
      )}
      {agreed === false && <p>{translate('desktop:liveAssist.field.notAgreed', 'Not agreed')}</p>}
      <AgentFieldText values={values} isList={isList} />
    </div>
  )
}

function AgentFieldText({ values, isList }: Pick<FieldView, 'values' | 'isList'>) {
  // Happens when the field is filled by its agreement alone; the line above it then stands by
  // itself.
  if (values.length === 0) return null
  // Bullets need both a list field and two or more values. The values "a" and "b" become "a, b"
  // when `isList` is false, and two bullets when it is true.
  if (!isList || values.length === 1) return <p>{values.join(', ')}</p>
  return (
    <ul className="list-disc pl-4">
      {values.map((value, index) => (
        <li key={index}>{value}</li>
      ))}
    </ul>
  )
}

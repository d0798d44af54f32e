import { isRecord } from '../../../base/storage/json.ts'
import { formatFieldLabel, formatValue, isPrimitive, partsOf, withPlainNames } from './approval-fields.ts'
import { showUnseen } from './show-unseen.ts'

/** Below this, structure gives way to plain text: it would not fit any more. */
const MAX_DEPTH = 5

const PLAIN_NAME = /^[\p{L}\p{N}_]{1,40}$/u

/** What a field is called. Where that is more than a plain word it need not be the tool's own, and stands as any words from outside do. */
export function FieldName({ name }: { name: string }) {
  return (PLAIN_NAME.test(name) && showUnseen(formatFieldLabel(name))) || <Words text={name} />
}

/** What a field is to hold, with all that it consists of. */
export function FieldValue({ value: given, depth = 0 }: { value: unknown; depth?: number }) {
  const value = withPlainNames(given)
  const isList = Array.isArray(value)
  const parts = isRecord(value) ? partsOf(value) : isList ? Object.entries(value) : []
  if (parts.length === 0 || depth === MAX_DEPTH) return <Words text={formatValue(value)} />
  if (isList && value.every(isPrimitive)) {
    return (
      <div className="flex flex-wrap gap-1">
        {value.map((item, place) => (
          <Words key={place} text={formatValue(item)} />
        ))}
      </div>
    )
  }
  return (
    <dl className="flex w-full min-w-0 flex-col gap-1 border-l pl-2">
      {parts.map(([key, part]) => (
        <div key={key} className="flex flex-wrap gap-x-2 gap-y-0.5">
          <dt className="py-0.5 wrap-anywhere text-secondary">{isList ? `${Number(key) + 1}.` : <FieldName name={key} />}</dt>
          {/* Beside a long name, a group of parts would shrink to nothing. */}
          <dd className={isPrimitive(part) ? 'min-w-0' : 'min-w-[min(100%,8rem)] flex-1'}>
            <FieldValue value={part} depth={depth + 1} />
          </dd>
        </div>
      ))}
    </dl>
  )
}

/** Words from outside stand on a ground of their own, so that none can pass for a part of the card. */
function Words({ text }: { text: string }) {
  return (
    <span className="block w-fit max-w-full overflow-clip rounded-sm bg-toggle-selected px-1.5 py-0.5 wrap-anywhere whitespace-pre-wrap">
      {showUnseen(text)}
    </span>
  )
}

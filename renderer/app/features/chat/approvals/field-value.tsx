import { isRecord } from '../../../base/storage/json.ts'
import { formatFieldLabel, formatValue, isPrimitive, namedRecordOf, partsOf, withPlainNames } from './approval-fields.ts'
import { showUnseen } from './show-unseen.ts'
import { useKnownName } from './use-known-name.ts'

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
  const record = namedRecordOf(value)
  if (record) return <NamedRecord {...record} />
  const isList = Array.isArray(value)
  const parts = isRecord(value) ? partsOf(value) : isList ? Object.entries(value) : []
  if (parts.length === 0 || depth === MAX_DEPTH) return <Words text={formatValue(value)} />
  if (isList && value.every((item) => isPrimitive(item) || namedRecordOf(item))) {
    return (
      <div className="flex flex-wrap gap-1">
        {value.map((item, place) => (
          <FieldValue key={place} value={item} />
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

/** The id decides what is changed. Where the backend has no name for it, it stands beside the one in the request. */
function NamedRecord({ id, name }: { id: string; name: string }) {
  const knownName = useKnownName(id)
  if (knownName) return <Words text={knownName} />
  return (
    <div className="flex flex-wrap gap-1">
      <Words text={name} />
      <Words text={id} />
    </div>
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

import { Count } from '../count/count.tsx'

/** The number over the corner of a button. Its name has to say the number too, since this is for the eye only. */
export function ButtonCount({ count }: { count: number | undefined }) {
  if (!hasCount(count)) return null
  return (
    <Count
      value={count}
      size="xs"
      data-slot="button-count"
      aria-hidden
      className="pointer-events-none absolute -top-1 -right-1 ring-1 ring-(--border-default)"
    />
  )
}

export function hasCount(count: number | undefined): count is number {
  return count !== undefined && count > 0
}

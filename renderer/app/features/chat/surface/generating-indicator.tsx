/** The line under the messages while a turn runs. */
export function GeneratingIndicator({ isStopping = false }: { isStopping?: boolean }) {
  return (
    <p aria-live="polite" aria-atomic className="px-4 py-1.5 text-table-cell">
      <span className="text-shimmer">{isStopping ? 'Stopping…' : 'Generating…'}</span>
    </p>
  )
}

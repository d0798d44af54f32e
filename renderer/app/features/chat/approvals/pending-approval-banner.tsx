import { ChevronUp, CircleAlert } from 'lucide-react'

/** Reminds of a decision or question that was put aside. */
export function PendingApprovalBanner({ title, onReopen }: { title: string; onReopen: () => void }) {
  return (
    <button
      type="button"
      aria-label={`Action required: ${title}. Click to review.`}
      onClick={onReopen}
      className="mx-2 mb-2 flex items-center gap-2.5 rounded-card border bg-primary px-3 py-2 text-left text-small outline-none hover:bg-toggle-hover focus-visible:border-focus"
    >
      <CircleAlert aria-hidden className="size-4 shrink-0 text-(--alert-warning-label)" />
      <span className="min-w-0 flex-1">
        <span className="block text-chip tracking-wide text-secondary uppercase">Action required</span>
        <span className="block truncate font-medium">{title}</span>
      </span>
      <ChevronUp aria-hidden className="size-4 shrink-0 text-secondary" />
    </button>
  )
}

/*
 * The common look of cards in an answer. The tile is a real button with an optional icon, caption
 * and description around its title and a mark at its end, and other cards supply the words and the
 * action. The class string and the icon are exported too, for cards that are not one single
 * button.
 */
import { ArrowUpRight, type LucideIcon } from 'lucide-react'
import type { ComponentProps, ReactNode } from 'react'
import { cn } from '#packages/ui/index.ts'

/** The ground of every card in an answer. */
export const CARD_CLASS = 'w-full rounded-container border bg-primary px-3 py-2.5 text-left text-table-cell shadow-xs'

/**
 * The button's own title takes only a string, so it is left out in favour of one that can hold
 * elements, such as a running label. Children are left out because the card lays out its own
 * content.
 */
interface ChatLinkCardProps extends Omit<ComponentProps<'button'>, 'title' | 'children'> {
  icon?: LucideIcon
  caption?: string
  title: ReactNode
  description?: string
  /** The arrow says that the card leads away from the chat; what opens in place has another mark. */
  mark?: LucideIcon
}

/** A tile in an answer that opens something. */
export function ChatLinkCard({
  icon: Icon,
  caption,
  title,
  description,
  mark: Mark = ArrowUpRight,
  className,
  ...props
}: ChatLinkCardProps) {
  // A caller's props come after the type and may replace it. The class name is taken out
  // beforehand, so it adds to the card's classes and does not displace them.
  return (
    <button
      type="button"
      {...props}
      className={cn(
        CARD_CLASS,
        'flex items-center gap-3 outline-none transition focus-visible:border-focus enabled:hover:bg-toggle-hover/50 enabled:hover:shadow-sm disabled:opacity-70',
        className
      )}
    >
      {Icon && <CardIcon icon={Icon} />}
      <span className="grid min-w-0 flex-1 *:truncate">
        {caption && <span className="text-[0.6875rem] font-medium tracking-wide text-secondary uppercase">{caption}</span>}
        <span className="font-medium">{title}</span>
        {description && <span className="text-caption text-secondary">{description}</span>}
      </span>
      <Mark aria-hidden className="size-4 shrink-0 text-secondary" />
    </button>
  )
}

export function CardIcon({ icon: Icon, className }: { icon: LucideIcon; className?: string }) {
  return (
    <span className={cn('grid size-8 shrink-0 place-items-center rounded-card bg-toggle-selected text-secondary', className)}>
      <Icon aria-hidden className="size-4" />
    </span>
  )
}

/*
 * Shows the quotes behind an item, either all of them with their times or just one in small. Both
 * forms take their quotation marks from the same translated pattern, so a language can use its
 * own.
 */
import { translate } from '#packages/i18n/index.ts'
import type { ItemView, Quote } from '#packages/live-insights/index.ts'
import { cn } from '#packages/ui/index.ts'
import { formatTimestamp } from '../../../base/time/format-timestamp.ts'

const quoted = ({ text }: Quote) => translate('desktop:liveAssist.quote', '“{{quote}}”', { quote: text })

/**
 * A quote without an end time shows no time, while an end at 0 does, as the check is for null.
 */
export function AgentQuoteList({ quotes }: { quotes: Quote[] }) {
  return (
    <ul className="flex flex-col gap-2">
      {quotes.map((quote) => (
        <li key={`${quote.endMs} ${quote.text}`} className="flex items-baseline gap-3">
          <blockquote className="min-w-0 flex-1 border-l-2 pl-3 wrap-anywhere">{quoted(quote)}</blockquote>
          {quote.endMs !== null && <span className="text-xs text-secondary tabular-nums">{formatTimestamp(quote.endMs)}</span>}
        </li>
      ))}
    </ul>
  )
}

/** The words that an item comes from, in small, unless they stand on its card already. */
export function FirstQuote({ item: { quotes, summary }, className }: { item: ItemView; className?: string }) {
  // With the summary "Budget is set" and the quotes "Budget is set" and "We have 50k", the second
  // one is shown. Only an exact match is skipped; if no quote is left, nothing is drawn.
  const first = quotes.find(({ text }) => text !== summary)
  return first && <span className={cn('block text-xs text-secondary italic wrap-anywhere', className)}>{quoted(first)}</span>
}

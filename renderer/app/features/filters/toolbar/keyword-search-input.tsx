/*
 * Draws a list's search field in two modes, chosen by `deferUpdates`. Without it the caller holds
 * the text and hears each keystroke. With it the field holds the text itself, tells each keystroke
 * to `onPendingChange`, and calls `onChange` once `useDelayedCall` finds that the typing has
 * paused.
 */
import { Search } from 'lucide-react'
import { startTransition, useRef, useState, type Key } from 'react'
import { cn, Input } from '#packages/ui/index.ts'
import { useDelayedCall } from '../inputs/use-delayed-call.ts'

const COMPACT_SEARCH_INPUT_HEIGHT = 'h-7'

interface SearchLooks {
  placeholder?: string
  /** Takes the place of the usual width. */
  className?: string
  inputClassName?: string
  disabled?: boolean
}

interface ControlledSearch extends SearchLooks {
  deferUpdates?: false
  value: string
  onChange: (text: string) => void
}

/** `startedAt` is the `performance.now()` of the first keystroke since the last pause. */
interface DeferredSearch extends SearchLooks {
  deferUpdates: true
  initialValue?: string
  /** Told once the typing pauses. */
  onChange: (text: string, startedAt: number) => void
  /** Told every keystroke. */
  onPendingChange?: (text: string, startedAt: number) => void
  debounceMs?: number
  /** Another key starts the field anew. */
  resetKey?: Key
}

export type KeywordSearchInputProps = ControlledSearch | DeferredSearch

/** The search field of a list. */
export function KeywordSearchInput(props: KeywordSearchInputProps) {
  return props.deferUpdates ? <DeferredKeywordSearchField key={props.resetKey} {...props} /> : <KeywordSearchField {...props} />
}

function KeywordSearchField({
  value,
  onChange,
  placeholder,
  className = 'w-52 shrink-0 md:w-64',
  inputClassName,
  disabled
}: ControlledSearch) {
  return (
    <div data-testid="keyword-search-wrapper" className={cn('relative', className)}>
      <Search aria-hidden className="pointer-events-none absolute top-1/2 left-2.5 size-3.5 -translate-y-1/2 text-secondary" />
      <Input
        {...{ value, placeholder, disabled }}
        clearable
        onChange={({ target }) => onChange(target.value)}
        className={cn(COMPACT_SEARCH_INPUT_HEIGHT, 'pl-8 text-small', inputClassName)}
      />
    </div>
  )
}

function DeferredKeywordSearchField({ initialValue = '', onChange, onPendingChange, debounceMs, ...looks }: DeferredSearch) {
  const [text, setText] = useState(initialValue)
  // The text last told to `onChange`, or the initial one. Typing `abc` and going back to `ab`
  // within one burst tells nothing if `ab` was the last.
  const committed = useRef(initialValue)
  const burstStart = useRef<number>(undefined)
  const commit = useDelayedCall((typed) => {
    const startedAt = burstStart.current!
    // Cleared before the comparison below, so that a burst that ends on the same text does not
    // lend its start to the next one.
    burstStart.current = undefined
    if (typed === committed.current) return
    committed.current = typed
    startTransition(() => onChange(typed, startedAt))
  }, debounceMs)

  const change = (typed: string) => {
    // Only the first keystroke of a burst sets the start; later ones keep it until the delayed
    // call clears it.
    burstStart.current ??= performance.now()
    setText(typed)
    onPendingChange?.(typed, burstStart.current)
    commit.schedule(typed)
  }
  return <KeywordSearchField {...looks} deferUpdates={false} value={text} onChange={change} />
}

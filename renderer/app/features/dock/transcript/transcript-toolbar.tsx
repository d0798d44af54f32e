/*
 * Draws a row that switches between a title with a search button and a search field with a match
 * count, and ends in the button that copies the transcript. The query belongs to the caller:
 * typing goes out through `onQueryChange` and comes back as a prop, while only whether the field
 * is shown is kept here. The field and the search button are never mounted together, so opening
 * and closing first draw the new row and then move the focus into it. Copying takes the entries as
 * passed in, not those that the query leaves.
 */
import { Check, Copy, Minus, Search, X } from 'lucide-react'
import { useRef, useState, type KeyboardEvent, type ReactNode } from 'react'
import { flushSync } from 'react-dom'
import { translate } from '#packages/i18n/index.ts'
import { formatTranscriptEntryForCopy, type TranscriptDisplayEntry } from '#packages/transcript-view/index.ts'
import { cn } from '#packages/ui/index.ts'
import { copyToClipboard } from '../../../base/clipboard/copy-to-clipboard.ts'
import { useJustCopied } from '../../../base/clipboard/use-just-copied.ts'
import { PanelButton } from '../controls/panel-button.tsx'
import { filterTranscriptEntries, normalizeQuery } from './transcript-search.ts'
import { useFindShortcut } from './use-find-shortcut.ts'

interface TranscriptToolbarProps {
  entries: TranscriptDisplayEntry[]
  /**
   * The text as typed. A query of spaces alone normalises to an empty string, and then no count is
   * drawn.
   */
  query: string
  onQueryChange: (query: string) => void
  onMinimize?: () => void
  title?: ReactNode
  className?: string
  /**
   * Off by default, because the listener sits on the window and takes the shortcut from the whole
   * page.
   */
  focusSearchOnFindShortcut?: boolean
}

/** Searches a transcript and copies it. */
export function TranscriptToolbar({
  entries,
  query,
  onQueryChange,
  onMinimize,
  title,
  className,
  focusSearchOnFindShortcut = false
}: TranscriptToolbarProps) {
  const [isSearchOpen, setIsSearchOpen] = useState(false)
  const input = useRef<HTMLInputElement>(null)
  const searchButton = useRef<HTMLButtonElement>(null)
  const searchLabel = translate('desktop:transcript.search', 'Search transcript')

  function openSearch(): void {
    // The field has to be in the document before the next line. With an ordinary state update
    // `input.current` would still be null and the focus would stay where it was.
    flushSync(() => setIsSearchOpen(true))
    input.current?.focus()
    // With the search already open nothing is drawn anew, but the old query gets selected, so that
    // typing replaces it.
    input.current?.select()
  }

  function closeSearch(): void {
    // Without this the caller would go on filtering by a query that no field shows.
    onQueryChange('')
    flushSync(() => setIsSearchOpen(false))
    // The focused field is gone by now. The focus goes to the button that took its place instead
    // of falling back to the page.
    searchButton.current?.focus()
  }

  function closeOnEscape(event: KeyboardEvent): void {
    // While an input method is composing, Escape cancels the composition and must not close the
    // search.
    if (event.key !== 'Escape' || event.nativeEvent.isComposing) return
    event.preventDefault()
    closeSearch()
  }

  useFindShortcut(focusSearchOnFindShortcut, openSearch)

  return (
    <div className={cn('flex min-h-11 shrink-0 items-center gap-1 border-b border-light px-3', className)}>
      {isSearchOpen ? (
        <div className="mr-1 flex h-7 min-w-0 flex-1 items-center gap-2 rounded-full bg-tertiary pr-1.5 pl-2 text-secondary">
          <Search aria-hidden className="size-3.5 shrink-0" />
          <input
            ref={input}
            role="searchbox"
            aria-label={searchLabel}
            placeholder={searchLabel}
            value={query}
            onChange={(event) => onQueryChange(event.target.value)}
            onKeyDown={closeOnEscape}
            spellCheck={false}
            className="min-w-0 flex-1 text-sm text-primary outline-none placeholder:text-secondary"
          />
          <span aria-live="polite" className="text-x-small tabular-nums">
            {normalizeQuery(query) && filterTranscriptEntries(entries, query).length}
          </span>
          <PanelButton
            size="xs"
            icon={X}
            label={translate('desktop:transcript.closeSearch', 'Close transcript search')}
            onClick={closeSearch}
          />
        </div>
      ) : (
        <div className="flex min-w-0 flex-1 items-center gap-1">
          {title}
          <PanelButton ref={searchButton} icon={Search} label={searchLabel} onClick={openSearch} />
        </div>
      )}
      <CopyTranscriptButton entries={entries} />
      {onMinimize && (
        <PanelButton icon={Minus} label={translate('desktop:transcript.minimize', 'Minimize recording widget')} onClick={onMinimize} />
      )}
    </div>
  )
}

function CopyTranscriptButton({ entries }: { entries: TranscriptDisplayEntry[] }) {
  const [isJustCopied, markCopied] = useJustCopied()
  // Joins the formatted entries with line breaks and, once the clipboard has them, lets
  // `markCopied` switch icon and label.
  const copy = () => {
    // A failure shows in that no check mark comes.
    copyToClipboard(entries.map(formatTranscriptEntryForCopy).join('\n')).then(markCopied, () => {})
  }
  const label = isJustCopied
    ? translate('desktop:transcript.copied', 'Transcript copied')
    : translate('desktop:transcript.copy', 'Copy transcript')
  return <PanelButton icon={isJustCopied ? Check : Copy} label={label} disabled={entries.length === 0} onClick={copy} />
}

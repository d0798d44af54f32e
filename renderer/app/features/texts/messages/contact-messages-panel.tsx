/*
 * Shows the stored texts with one contact under a header that folds them away. Pages come merged
 * from useContactMessages, are freed of duplicates here, and then feed both the header's summary
 * and the thread, so that count and rows agree. Ordering and the split into runs are left to the
 * thread helpers. A button above the thread asks for the next older page as long as there is one.
 */
import { ChevronDown, ChevronRight } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Button, cn, Skeleton } from '#packages/ui/index.ts'
import type { ContactMessage } from '#shared/texts/conversations.ts'
import { useRelativeTime } from '../../../base/time/use-relative-time.ts'
import { FailureLine, InlineNotice } from '../notices.tsx'
import { fullTime, timeAgo } from '../time-texts.ts'
import { dedupedTotalCount, dedupeMessages, orderThread, summarizeConversationGroup } from './thread.ts'
import { useContactMessages } from './use-contact-messages.ts'

interface ContactMessagesPanelProps {
  contactId: string
  /**
   * Without a name the title falls back to the handle of the first message, once messages are
   * there.
   */
  contactName?: string | undefined
  /**
   * Only the initial state; changing it later neither opens nor closes a mounted panel.
   */
  defaultOpen?: boolean
}

/** What the backend holds of the texts with one contact. */
export function ContactMessagesPanel({ contactId, contactName, defaultOpen = true }: ContactMessagesPanelProps) {
  const [isOpen, setIsOpen] = useState(defaultOpen)
  // Reads whether or not the panel is open, because the closed header also shows the count and the
  // latest time.
  const { data, isLoading, isError, hasNextPage, isFetchingNextPage, isNextPageError, fetchNextPage } = useContactMessages(contactId)
  // One clock value is handed to the header and the thread, so that their relative times are
  // counted from the same moment.
  const now = useRelativeTime()
  // Deduplicates over all loaded pages together, since the same text may stand on two of them. The
  // merged data keeps its identity between renders, so this runs again only when the pages change.
  const messages = useMemo(() => dedupeMessages(data?.messages ?? []), [data])
  // Stays undefined until there is a message, and the header then has a title but no count. With a
  // total of 6, five loaded and four of them distinct, the count passed on is 6 - (5 - 4) = 5.
  const summary =
    data && messages.length > 0
      ? summarizeConversationGroup(messages, contactName, dedupedTotalCount(data.totalCount, data.messages.length, messages.length))
      : undefined
  const title = summary?.title ?? contactName ?? 'This contact'
  const Chevron = isOpen ? ChevronDown : ChevronRight

  // The body tests loading, failure and emptiness in that order before it draws the thread. A
  // failed load of an older page isn't counted in isError, so the thread stays and the failure
  // appears beside the button. The button itself stands outside that chain and depends on
  // hasNextPage alone.
  return (
    <section aria-label={`Imported messages with ${title}`} className="overflow-hidden rounded-control border text-table-cell">
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
        className="flex w-full items-center gap-2 px-3 py-2 text-left outline-none hover:bg-secondary focus-visible:bg-tertiary"
      >
        <Chevron aria-hidden className="size-4 shrink-0 text-secondary" />
        <span className="flex-1 truncate font-medium">{title}</span>
        {summary && (
          <span className="shrink-0 text-x-small text-secondary">
            {summary.countLabel}
            {summary.latestAt && ` · latest ${timeAgo(summary.latestAt, now)}`}
          </span>
        )}
      </button>
      {isOpen && (
        <div className="border-t">
          {hasNextPage && (
            <div className="flex items-center justify-center gap-3 border-b py-2">
              <Button variant="outline" size="xs" disabled={isFetchingNextPage} onClick={fetchNextPage}>
                {isFetchingNextPage ? 'Loading…' : 'Load earlier messages'}
              </Button>
              {isNextPageError && <FailureLine>Couldn’t load more. Try again.</FailureLine>}
            </div>
          )}
          {isLoading ? (
            <div role="status" aria-busy aria-label="Loading synced messages" className="flex flex-col gap-2 p-3">
              <Skeleton className="h-8 w-1/2 rounded-2xl" />
              <Skeleton className="h-8 w-2/5 self-end rounded-2xl" />
            </div>
          ) : isError ? (
            <div className="p-3">
              <InlineNotice>Couldn’t load synced messages for this contact.</InlineNotice>
            </div>
          ) : messages.length === 0 ? (
            <p className="p-3 text-secondary">No synced messages yet.</p>
          ) : (
            <Thread title={title} messages={messages} now={now} />
          )}
        </div>
      )}
    </section>
  )
}

/**
 * Takes the messages in any order, as orderThread sorts them. The reversed box has the list as its
 * single child, so the rows themselves still read from oldest to newest.
 */
function Thread({ title, messages, now }: { title: string; messages: ContactMessage[]; now: number }) {
  return (
    // A box that is laid out from its end opens at the newest message, and stands still when earlier ones come.
    <div tabIndex={0} className="flex max-h-80 flex-col-reverse overflow-y-auto -outline-offset-2">
      <ol aria-label={`Messages with ${title}`} className="flex flex-col gap-0.5 px-3 pt-1 pb-3">
        {orderThread(messages).map(({ message: { id, direction, sentAt, body }, startsRun }) => {
          // Any direction other than OUTBOUND is drawn as received, on the left.
          const isOwn = direction === 'OUTBOUND'
          return (
            <li key={id} className={cn('flex flex-col', isOwn ? 'items-end' : 'items-start')}>
              {startsRun && (
                <p className="px-1 pt-2 pb-1 text-x-small text-secondary">
                  {isOwn ? 'Sent' : 'Received'} ·{' '}
                  <time dateTime={sentAt} title={fullTime(sentAt)}>
                    {timeAgo(sentAt, now)}
                  </time>
                </p>
              )}
              <p
                className={cn(
                  'max-w-4/5 rounded-2xl px-3 py-1.5 whitespace-pre-wrap wrap-anywhere',
                  isOwn ? 'bg-button-default-default text-inverse' : 'bg-tertiary'
                )}
              >
                {body ?? <span className="italic opacity-60">No text</span>}
              </p>
            </li>
          )
        })}
      </ol>
    </div>
  )
}

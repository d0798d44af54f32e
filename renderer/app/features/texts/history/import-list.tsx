/*
 * Lays out the choice of conversations: first the notices on why they could not be listed or
 * judged, then the list with its toolbar and footer. The list appears only once a listing has
 * succeeded. The parts share one history object, which carries the model, the selection and the
 * run. While a run is active, the list is locked and the toolbar buttons are disabled, so the
 * selection cannot be changed from here under a running import.
 */
import { Link } from '@tanstack/react-router'
import { Button } from '#packages/ui/index.ts'
import { ChatSyncList } from '../conversations/chat-sync-list.tsx'
import { InlineNotice } from '../notices.tsx'
import { EligibilityProblems } from './eligibility-problems.tsx'
import { ImportButton } from './import-button.tsx'
import type { HistoryImport } from './use-history-import.ts'

const LISTING_FAILED = 'Couldn’t load conversations. Refresh to try again.'

/** The conversations to choose from, with the button that imports the chosen ones. */
export function ImportList({ history }: { history: HistoryImport }) {
  const { model, selection, run } = history
  // Undefined both before the first result and after a successful listing, so neither shows a
  // refusal.
  const refusal = model.listResult?.ok === false ? model.listResult.reason : undefined
  // The failure notice also follows isError, while the list needs only a result that is ok, so the
  // two can stand together.
  return (
    <>
      {refusal === 'permission-required' && (
        <InlineNotice>
          Full Disk Access is required before conversations can be listed.{' '}
          <Link to="/settings/permissions" hash="imessageConnection" className="text-link underline underline-offset-2">
            Grant it in Permissions
          </Link>
          , then refresh.
        </InlineNotice>
      )}
      {refusal === 'unsupported-platform' && <InlineNotice>iMessage import isn’t supported on this Mac.</InlineNotice>}
      {(refusal === 'initialization-error' || model.isError) && <InlineNotice>{LISTING_FAILED}</InlineNotice>}
      <EligibilityProblems model={model} />
      {model.listResult?.ok && (
        <>
          <ChatSyncList
            model={model}
            selection={selection}
            toolbar={<SelectionToolbar history={history} />}
            isLocked={run.isActive}
            onChatTurnedOn={history.queue.add}
          />
          <ImportFooter history={history} />
        </>
      )}
    </>
  )
}

function SelectionToolbar({ history: { model, selection, run } }: { history: HistoryImport }) {
  // Blanks alone are no search. With one, the line reads like “3 selected · 5 of 40 shown”: the
  // first number counts the whole selection, not just the rows in view.
  const isSearching = model.search.trim() !== ''
  const count = selection.selectedChatIds.size
  return (
    <div className="flex items-center gap-4">
      <p className="flex-1 text-table-cell text-secondary tabular-nums">
        {count} selected{isSearching && ` · ${model.visibleConversations.length} of ${model.conversations.length} shown`}
      </p>
      <Button variant="text" size="xs" disabled={run.isActive || !selection.canSelectMore} onClick={selection.selectAllEligible}>
        {isSearching ? 'Select all eligible matches' : 'Select all eligible'}
      </Button>
      <Button variant="text" size="xs" disabled={run.isActive || count === 0} onClick={selection.clear}>
        Clear selection
      </Button>
    </div>
  )
}

function ImportFooter({ history }: { history: HistoryImport }) {
  const { selection, run, disabledReason } = history
  const hasSelection = selection.selectedChatIds.size > 0
  // An empty reason counts as none. A start error keeps the footer up even without a selection,
  // and it takes the place of the reason below.
  if (!hasSelection && !disabledReason && !run.startError) return null
  return (
    <div className="flex items-center gap-3">
      {run.startError ? (
        <InlineNotice>{run.startError}</InlineNotice>
      ) : (
        <p className="flex-1 text-table-cell text-secondary">{disabledReason}</p>
      )}
      {hasSelection && <ImportButton history={history} />}
    </div>
  )
}

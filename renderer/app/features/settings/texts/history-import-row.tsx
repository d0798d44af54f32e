/*
 * Renders the settings row that opens and closes the list of this Mac's chats and, beneath it, how
 * the import of earlier messages is going. A single useHistoryImport call supplies the
 * conversation model, the run, the queue and the imported contact ids, and the components below
 * take their data from it, so they agree on the same import. The list has to be opened once before
 * its data is requested, while queue failures, progress and totals are passed on whether or not it
 * is open. Imported messages appear only with the list open, no run active and at least one
 * contact imported.
 */
import { useQueryClient } from '@tanstack/react-query'
import { Inbox, RefreshCw } from 'lucide-react'
import { useEffect, useState } from 'react'
import { Button, IconButton } from '#packages/ui/index.ts'
import { ImportList } from '../../texts/history/import-list.tsx'
import { ImportProgress } from '../../texts/history/import-progress.tsx'
import { QueueFailure } from '../../texts/history/import-queue.tsx'
import { ImportSummarySlot } from '../../texts/history/import-summary.tsx'
import { useHistoryImport } from '../../texts/history/use-history-import.ts'
import { ImportedMessages } from '../../texts/messages/imported-messages.tsx'
import { InlineNotice } from '../../texts/notices.tsx'
import { HISTORY_IMPORTS_QUERY_KEY, markStale } from '../../texts/query-keys.ts'
import { RowIcon } from '../row-of.tsx'
import { SettingsRow } from '../settings-layout.tsx'

interface HistoryImportRowProps {
  id: string
  /** Told whether an import is under way. */
  onActiveChange: (isActive: boolean) => void
}

/** Turns the chats of this Mac on and off, imports their earlier messages, and shows what came in. */
export function HistoryImportRow({ id, onActiveChange }: HistoryImportRowProps) {
  const queryClient = useQueryClient()
  // 'not-requested' is left at the first click and never set again. Closing gives 'closed'
  // instead, so isListRequested stays true and hiding the list doesn't withdraw the request.
  const [list, setList] = useState<'not-requested' | 'open' | 'closed'>('not-requested')
  const [areMessagesShown, setAreMessagesShown] = useState(true)
  const history = useHistoryImport({ isListRequested: list !== 'not-requested' })
  const { model, run, disabledReason, importedContactIds } = history
  const isOpen = list === 'open'
  // Reports once on mount, then whenever the run starts or stops. A caller that passes a new
  // function on every render is also told again after every render.
  useEffect(() => onActiveChange(run.isActive), [onActiveChange, run.isActive])

  // The conversations and the import history are refreshed separately: refetching the model alone
  // would leave the queries under HISTORY_IMPORTS_QUERY_KEY unmarked.
  function refresh(): void {
    model.refetch()
    markStale(queryClient, HISTORY_IMPORTS_QUERY_KEY)
  }

  return (
    <div id={id} className="scroll-mt-4">
      <SettingsRow
        title="Chats on this Mac"
        description="Turn a chat on to sync its texts with Kiroa. When you turn one on, choose whether its earlier messages import too."
        leading={<RowIcon icon={Inbox} />}
        action={
          <div className="flex items-center gap-2">
            {isOpen && (
              <IconButton
                icon={RefreshCw}
                variant="ghost"
                size="md"
                tooltip="Refresh conversations"
                isLoading={model.isFetching}
                onClick={refresh}
              />
            )}
            <Button variant="outline" onClick={() => setList(isOpen ? 'closed' : 'open')}>
              {isOpen ? 'Hide conversations' : 'Show conversations'}
            </Button>
          </div>
        }
      />
      <div className="flex flex-col gap-3 px-4 pb-3 empty:hidden">
        {isOpen && <ImportList history={history} />}
        {disabledReason && !(isOpen && model.listResult?.ok) && <InlineNotice>{disabledReason}</InlineNotice>}
        <QueueFailure queue={history.queue} />
        <ImportProgress run={run} />
      </div>
      <ImportSummarySlot run={run.totals} />
      {isOpen && !run.isActive && importedContactIds.length > 0 && (
        <ImportedMessages
          contactIds={importedContactIds}
          contactNames={model.contactNames}
          isShown={areMessagesShown}
          onShownChange={setAreMessagesShown}
        />
      )}
    </div>
  )
}

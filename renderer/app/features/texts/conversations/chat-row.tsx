import { LoaderCircle } from 'lucide-react'
import { useRef, type MouseEvent, type ReactNode } from 'react'
import { Badge, Button, Checkbox, cn } from '#packages/ui/index.ts'
import type { EligibleConversation } from '#shared/texts/conversations.ts'
import { rawHandle } from '#shared/texts/handles.ts'
import type { HistoryMode } from '#shared/texts/sync-policy.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { conversationImportStatus, describeConversationImportStatus, IMPORT_STATUS_NEEDS_RETRY } from '../history/import-status.ts'
import { isSelectable } from '../history/selection.ts'
import { ChatSyncToggle } from './chat-sync-toggle.tsx'
import { buildContactReviewUrl } from './contact-review-url.ts'
import { conversationHandleDetail, friendlyConversationLabel } from './conversation-labels.ts'
import { describeEligibilityBadge, describeReasonLine, hasSyncToggle } from './eligibility.ts'
import { isSyncedOnlyRow } from './synced-rows.ts'
import type { ChatSyncListModel } from './use-chat-sync-list.ts'

export interface ChatSelection {
  selectedChatIds: ReadonlySet<string>
  onToggle: (chatId: string, checked: boolean, keys: { shiftKey: boolean }) => void
}

interface ChatRowProps {
  row: EligibleConversation
  model: ChatSyncListModel
  selection: ChatSelection | undefined
  isLocked: boolean
  now: number
  onEnable: (handle: string, historyMode: HistoryMode) => Promise<unknown>
}

const ROW = 'flex min-h-12 items-center gap-3 px-3 py-1.5'

/** One conversation: who it is with, whether it syncs or why it can't, and what was imported of it. */
export function ChatRow({ row, model, selection, isLocked, now, onEnable }: ChatRowProps) {
  const { chatId, participantHandle } = row
  const { autoSyncEnabled, excludedContactIds, isReady, disable } = model.chatSync
  const eligibility = model.eligibilityByChatId.get(chatId)
  const importStatus = conversationImportStatus(row, model.importStatusByHandle)
  const label = friendlyConversationLabel(row, model.contactNameFor(chatId))
  const detail = conversationHandleDetail(row, label)
  const isOn = model.isOn(row)
  const reason = describeReasonLine(eligibility)
  const sharedHandle = eligibility?.reason === 'ambiguous_contact' && model.syncHandleFor(row)
  const showsSwitch = participantHandle !== null && hasSyncToggle({ eligibility, isOn, autoSyncEnabled, excludedContactIds })
  const badge = showsSwitch ? null : describeEligibilityBadge(eligibility, { autoSyncEnabled })
  const hasCheckbox = selection !== undefined && !isSyncedOnlyRow(row)
  const isSelected = selection?.selectedChatIds.has(chatId) ?? false
  const isDisabled = isLocked || !(isSelected || isSelectable(row, eligibility))

  const content = (
    <>
      <span className="flex min-w-0 flex-1 flex-col items-start text-x-small text-secondary *:max-w-full">
        <span className={cn('truncate text-table-cell', !(hasCheckbox && isDisabled && !isSelected && !showsSwitch) && 'text-primary')}>
          {label}
        </span>
        {detail && <span className="truncate">{detail}</span>}
        {reason && <span>{reason}</span>}
        {sharedHandle && <ReviewContactsButton handle={sharedHandle} />}
      </span>
      {importStatus?.state && (
        <Remark isWarning={IMPORT_STATUS_NEEDS_RETRY[importStatus.state]}>
          {importStatus.state === 'importing' && <LoaderCircle aria-hidden className="size-3 animate-spin" />}
          {describeConversationImportStatus(importStatus, now)}
        </Remark>
      )}
      {badge && <Remark isWarning={badge.isWarning ?? false}>{badge.text}</Remark>}
      {showsSwitch && (
        <ChatSyncToggle
          handle={participantHandle}
          contactName={label}
          isOn={isOn}
          isExcluded={eligibility?.reason === 'excluded_by_owner'}
          wasSyncedBefore={importStatus !== undefined}
          disabled={isLocked || !isReady}
          onEnable={onEnable}
          onDisable={disable}
        />
      )}
    </>
  )

  if (!hasCheckbox) return <div className={cn(ROW, selection && 'pl-10')}>{content}</div>
  return (
    <SelectingLabel chatId={chatId} name={label} isSelected={isSelected} isDisabled={isDisabled} onToggle={selection.onToggle}>
      {content}
    </SelectingLabel>
  )
}

interface SelectingLabelProps extends Pick<ChatSelection, 'onToggle'> {
  chatId: string
  name: string
  isSelected: boolean
  isDisabled: boolean
  children: ReactNode
}

/** The whole row is the label of its check box. */
function SelectingLabel({ chatId, name, isSelected, isDisabled, onToggle, children }: SelectingLabelProps) {
  const id = `history-import-${chatId}`
  const wasShiftHeld = useRef(false)
  const noteShift = ({ shiftKey }: MouseEvent) => void (wasShiftHeld.current = shiftKey)
  function toggle(checked: boolean): void {
    onToggle(chatId, checked, { shiftKey: wasShiftHeld.current })
    wasShiftHeld.current = false
  }
  return (
    <label htmlFor={id} onClickCapture={noteShift} className={cn(ROW, 'select-none', !isDisabled && 'hover:bg-secondary')}>
      <Checkbox
        id={id}
        aria-label={name}
        checked={isSelected}
        disabled={isDisabled}
        onCheckedChange={(checked) => toggle(checked === true)}
      />
      {children}
    </label>
  )
}

function ReviewContactsButton({ handle }: { handle: string }) {
  const review = () => detach(window.desktopBridge.openExternal(buildContactReviewUrl(rawHandle(handle))), 'open the contacts for review')
  return (
    <Button variant="text" className="h-auto text-x-small underline" onClick={review}>
      Review contacts
    </Button>
  )
}

function Remark({ isWarning, children }: { isWarning: boolean; children: ReactNode }) {
  if (isWarning) return <Badge variant="warning">{children}</Badge>
  return <span className="flex shrink-0 items-center gap-1 text-x-small text-secondary">{children}</span>
}

import { ArrowUp, ChevronLeft, ChevronRight } from 'lucide-react'
import { createElement, useState, type KeyboardEvent } from 'react'
import type { ToolRequestGroup } from '#packages/chat-core/model/index.ts'
import { Button, IconButton, isComposing, Textarea } from '#packages/ui/index.ts'
import { useUnsentWords, writeWords } from '../../chat-state/unsent-words.ts'
import { getToolIcon } from '../tools/chat-tools.ts'
import { getDesktopApprovalAlertPlacement, toolApprovalAlertPathsMatch } from './approval-alerts.ts'
import { getDesktopApprovalFields, normalizeDesktopApprovalEntities } from './approval-fields.ts'
import { getDisplayName } from './approval-title.ts'
import { FieldName, FieldValue } from './field-value.tsx'
import { ScrollingContents } from './scrolling-contents.tsx'
import { showUnseen } from './show-unseen.ts'
import { ToolApprovalAlerts } from './tool-approval-alerts.tsx'
import { WaitingCard } from './waiting-card.tsx'

interface ToolApprovalInlineProps {
  /** Under which name the words for the assistant outlive the card. */
  name: string
  data: ToolRequestGroup
  onApprove: () => void
  onReject: () => void
  onSendAlternative: (text: string) => void
  onDismiss: () => void
}

/** Shows what the assistant wants to change, record by record over all requests of the group, and takes the decision. */
export function ToolApprovalInline({ name, data, onApprove, onReject, onSendAlternative, onDismiss }: ToolApprovalInlineProps) {
  const { toolRequests } = data
  const [entityIndex, setEntityIndex] = useState(0)
  const pages = toolRequests.flatMap((request) =>
    normalizeDesktopApprovalEntities(request.input).entities.map((entity) => ({ request, entity }))
  )
  const place = Math.min(entityIndex, pages.length - 1)
  const page = pages[place]
  if (!page) return null

  const { toolName, input, alerts } = page.request
  const objectName = input?.object_display_name
  const title = showUnseen(getDisplayName(toolName, objectName))
  const { inline, fallback } = getDesktopApprovalAlertPlacement(input, alerts)
  const fields = getDesktopApprovalFields(page.entity)
  // Of a record in a list. It can say what becomes of it, as "remove" does.
  const [listName] = page.entity.path
  const all = toolRequests.length > 1 ? ` all (${toolRequests.length})` : ''
  const header = (
    <>
      {createElement(getToolIcon(toolName), { 'aria-hidden': true, className: 'size-4 shrink-0 text-secondary' })}
      <h3 className="flex-1 truncate font-medium">{title}</h3>
      {pages.length > 1 && <RecordPager place={place} count={pages.length} onChange={setEntityIndex} />}
    </>
  )
  return (
    <WaitingCard label={title} header={header} onDismiss={onDismiss}>
      <ScrollingContents key={place}>
        <ToolApprovalAlerts alerts={fallback} />
        {objectName !== undefined && (
          // The heading may have been made of it.
          <div className="flex flex-wrap items-baseline gap-x-2 gap-y-1 text-secondary">
            {getDisplayName(toolName)}
            <FieldValue value={objectName} />
          </div>
        )}
        {listName !== undefined && (
          <div className="text-secondary">
            <FieldName name={String(listName)} />
          </div>
        )}
        {fields.length > 0 && (
          <dl className="grid grid-cols-[fit-content(35%)_minmax(0,1fr)] gap-x-6 gap-y-1.5">
            {fields.map(({ key, value, path }) => (
              <div key={key} className="contents">
                <dt className="py-0.5 wrap-anywhere text-secondary">
                  <FieldName name={key} />
                </dt>
                <dd className="flex min-w-0 flex-wrap items-center gap-x-2 gap-y-1">
                  <FieldValue value={value} />
                  <ToolApprovalAlerts compact alerts={inline.filter(({ target }) => toolApprovalAlertPathsMatch(target.path, path))} />
                </dd>
              </div>
            ))}
          </dl>
        )}
      </ScrollingContents>
      <div className="grid grid-cols-2 gap-2">
        <Button variant="outline" size="sm" onClick={onReject}>{`Reject${all}`}</Button>
        <Button size="sm" onClick={onApprove}>{`Approve${all}`}</Button>
      </div>
      <AlternativeField name={name} onSend={onSendAlternative} />
    </WaitingCard>
  )
}

function RecordPager({ place, count, onChange }: { place: number; count: number; onChange: (place: number) => void }) {
  return (
    <div className="flex items-center gap-1 text-secondary tabular-nums">
      <Button variant="ghost" size="icon" aria-label="Previous record" disabled={place === 0} onClick={() => onChange(place - 1)}>
        <ChevronLeft aria-hidden />
      </Button>
      <span aria-live="polite">{`${place + 1} of ${count}`}</span>
      <Button variant="ghost" size="icon" aria-label="Next record" disabled={place === count - 1} onClick={() => onChange(place + 1)}>
        <ChevronRight aria-hidden />
      </Button>
    </div>
  )
}

function AlternativeField({ name, onSend }: { name: string; onSend: (text: string) => void }) {
  const alternative = useUnsentWords(({ written }) => written[name] ?? '')
  const text = alternative.trim()
  const sendOnEnter = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.shiftKey || isComposing(event)) return
    event.preventDefault()
    if (text) onSend(text)
  }
  return (
    <div className="flex items-end gap-2 rounded-control border border-input-border-default py-1 pr-1 pl-2 focus-within:border-focus">
      <Textarea
        variant="ghost"
        rows={1}
        value={alternative}
        placeholder="Tell Ask Kiroa to do something else instead..."
        onChange={({ target }) => writeWords(name, target.value)}
        onKeyDown={sendOnEnter}
        className="field-sizing-content max-h-20 min-h-0 resize-none self-center"
      />
      <IconButton icon={ArrowUp} size="sm" aria-label="Send alternative" disabled={!text} onClick={() => onSend(text)} />
    </div>
  )
}

import { X } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'
import type { LiveInsightAgentsView } from '#packages/live-insights/index.ts'
import { cn, IconButton } from '#packages/ui/index.ts'

const NOTICE_TONE = { warning: 'bg-warning text-primary', neutral: 'bg-secondary text-secondary' }

interface NoticesProps {
  view: LiveInsightAgentsView
  reconnecting: boolean
  /** Why the last review did not go through. */
  notice: string | null
  onDismissNotice(): void
}

/** They stand in the room above the insights, side by side in one line, so that nothing moves or is covered under the pointer. */
export function LiveInsightAgentNotices({ view, reconnecting, notice, onDismissNotice }: NoticesProps) {
  const failed = view.agents.filter(({ status }) => status === 'failed')
  if (!notice && !reconnecting && failed.length === 0) return null
  return (
    <div className="relative text-sm">
      <div className="absolute inset-x-0 bottom-1 flex items-end gap-2">
        {notice && <AgentNotice tone="warning" kind="action" message={notice} onDismiss={onDismissNotice} />}
        {reconnecting && <ReconnectingNotice />}
        {failed.map(({ key, title }) => (
          <AgentNotice
            key={key}
            tone="neutral"
            kind="agent-failed"
            message={translate('desktop:liveInsightAgent.agentFailed', "{{title}} isn't updating right now. Recording is not affected.", {
              title
            })}
          />
        ))}
      </div>
    </div>
  )
}

function ReconnectingNotice() {
  const message = translate('desktop:liveInsightAgent.reconnecting', 'Reconnecting. Showing the last update.')
  return <AgentNotice tone="warning" kind="reconnecting" message={message} />
}

interface AgentNoticeProps {
  tone: keyof typeof NOTICE_TONE
  kind: 'action' | 'reconnecting' | 'agent-failed'
  message: string
  onDismiss?: () => void
}

function AgentNotice({ tone, kind, message, onDismiss }: AgentNoticeProps) {
  return (
    <div
      role="status"
      data-kind={kind}
      title={message}
      className={cn('flex min-h-7 min-w-0 items-center gap-2 rounded-md py-0.5 px-3 has-[button]:pr-0.5', NOTICE_TONE[tone])}
    >
      <p className="min-w-0 flex-1 truncate">{message}</p>
      {onDismiss && (
        <IconButton
          icon={X}
          variant="ghost"
          size="sm"
          aria-label={translate('desktop:liveMeetingWorkspace.notice.dismiss', 'Dismiss message')}
          onClick={onDismiss}
        />
      )}
    </div>
  )
}

/*
 * Stacks the messages that stand above the insights: a review that didn't go through, a lost
 * connection, and each agent that has failed. They are independent of each other and can show
 * together, in that order. All are drawn by `AgentNotice`, which takes its colours from the tone.
 */
import { X } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'
import type { LiveInsightAgentsView } from '#packages/live-insights/index.ts'
import { cn, IconButton } from '#packages/ui/index.ts'

/**
 * Its keys are also the type of `tone`, so a new tone is added here alone.
 */
const NOTICE_TONE = { warning: 'bg-warning text-primary', neutral: 'bg-secondary text-secondary' }

interface NoticesProps {
  view: LiveInsightAgentsView
  reconnecting: boolean
  /** Why the last review did not go through. */
  notice: string | null
  onDismissNotice(): void
}

export function LiveInsightAgentNotices({ view, reconnecting, notice, onDismissNotice }: NoticesProps) {
  const failed = view.agents.filter(({ status }) => status === 'failed')
  // Without this, an empty container would be left in the layout and could still take up a gap.
  if (!notice && !reconnecting && failed.length === 0) return null
  return (
    <div className="flex flex-col gap-2">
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
  )
}

/**
 * Has no dismiss button: it goes when `reconnecting` turns false.
 */
function ReconnectingNotice() {
  const message = translate('desktop:liveInsightAgent.reconnecting', 'Reconnecting. Showing the last update.')
  return <AgentNotice tone="warning" kind="reconnecting" message={message} />
}

interface AgentNoticeProps {
  tone: keyof typeof NOTICE_TONE
  kind: 'action' | 'reconnecting' | 'agent-failed'
  message: string
  /**
   * Without it the notice has no button and stays for as long as its cause does.
   */
  onDismiss?: () => void
}

/**
 * The role of status lets screen readers announce the message without interrupting. `kind` doesn't
 * affect the look; it is just written to the element as a data attribute.
 */
function AgentNotice({ tone, kind, message, onDismiss }: AgentNoticeProps) {
  return (
    <div role="status" data-kind={kind} className={cn('flex min-h-8 items-center gap-2 rounded-md py-1 pr-1 pl-3', NOTICE_TONE[tone])}>
      <p className="min-w-0 flex-1">{message}</p>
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

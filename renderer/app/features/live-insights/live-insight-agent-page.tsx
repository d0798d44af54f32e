/*
 * Draws the model of a meeting's live insights: a skeleton until it has a view, then either the
 * checklist layout or a column of feed panels. It keeps no state. The view, the pending reviews
 * and the notice come down from the model, and clicks go back through its act and dismissNotice,
 * after which a new model redraws the page.
 */
import { translate } from '#packages/i18n/index.ts'
import { isChecklistAgent, isFeedAgent, liveInsightAgentPageLayout, type LiveInsightAgentsView } from '#packages/live-insights/index.ts'
import { Skeleton } from '#packages/ui/index.ts'
import { ChecklistLayout } from './checklist/checklist-layout.tsx'
import { EndedBadge } from './ended-badge.tsx'
import { LiveInsightAgentFeedPanel } from './feed/live-insight-agent-feed-panel.tsx'
import { agentNoticeMessage } from './items/agent-labels.ts'
import { LiveInsightAgentNotices } from './live-insight-agent-notices.tsx'
import type { LiveInsightAgentModel } from './use-live-insight-agent-view.ts'

/**
 * A flex child doesn't shrink below its content by default; min-h-0 allows it, so the overflow
 * scrolls here. The children keep their height instead of being squeezed.
 */
const SCROLLING = 'flex min-h-0 flex-1 flex-col gap-3 overflow-y-auto text-sm *:shrink-0'

/** The live insights of a meeting, or their loading view while there is no model yet. It fills its column and scrolls by itself. */
export function LiveInsightAgentPage({ model }: { model: LiveInsightAgentModel | null }) {
  // A model that is "loading" or "early" has no view either, so it gets the same skeleton as null.
  return model?.view ? <LiveInsightAgentReady model={model} view={model.view} /> : <LiveInsightAgentLoading />
}

function LiveInsightAgentLoading() {
  return (
    <section aria-busy className={SCROLLING}>
      <p role="status" className="text-secondary">
        {translate('desktop:liveInsightAgent.loading', 'Getting the live view ready…')}
      </p>
      <div aria-hidden className="flex flex-col gap-3">
        <Skeleton className="h-6 w-48" />
        <Skeleton className="h-16" />
        <Skeleton className="h-16" />
        <Skeleton className="h-16" />
      </div>
    </section>
  )
}

function LiveInsightAgentReady({ model, view }: { model: LiveInsightAgentModel; view: LiveInsightAgentsView }) {
  const { pending, notice, reconnecting, act, dismissNotice } = model
  const feeds = view.agents.filter(isFeedAgent)
  // Built before the layout is chosen, because both layouts show the same notices.
  const notices = (
    <LiveInsightAgentNotices
      view={view}
      reconnecting={reconnecting}
      notice={notice && agentNoticeMessage(notice)}
      onDismissNotice={dismissNotice}
    />
  )
  if (liveInsightAgentPageLayout(view) === 'checklist') {
    // A checklist without slots has nothing to cover and is left out. Feeds are handed on as well,
    // so a mixed view loses none.
    const checklists = view.agents.filter(isChecklistAgent).filter(({ slots }) => slots.length > 0)
    return <ChecklistLayout view={view} checklists={checklists} feeds={feeds} pending={pending} onAction={act} notices={notices} />
  }
  // The text for an empty page depends on the feeds alone, and can stand below the notices and the
  // ended badge.
  return (
    <section className={SCROLLING}>
      {notices}
      {!view.isLive && <EndedBadge className="self-end" />}
      {feeds.map((agent) => (
        <LiveInsightAgentFeedPanel key={agent.key} agent={agent} canEdit={view.canEdit} pending={pending} onAction={act} headingLevel={2} />
      ))}
      {feeds.length === 0 && (
        <p role="status" className="text-secondary">
          {translate('desktop:liveInsightAgent.empty', 'Nothing to show for this meeting yet.')}
        </p>
      )}
    </section>
  )
}

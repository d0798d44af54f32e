/*
 * Shows how the building of a workflow ended, as one of three things: a failure card with the
 * error, a plain step row when there is no address to open, or a card that leads to the workflow.
 * The result is parsed first, and the choice follows from its fields.
 */
import { CircleAlert, Workflow } from 'lucide-react'
import { cn } from '#packages/ui/index.ts'
import { isRecord } from '../../../base/storage/json.ts'
import { openInWebApp, openOutside } from '../../../base/navigation/web-address.ts'
import { parseResult, safeStringify } from '../message-text/tool-text.ts'
import { StepRow } from '../steps/step-row.tsx'
import { fieldsOf, readGenUIString } from '../tools/tool-input.ts'
import { CARD_CLASS, CardIcon, ChatLinkCard } from './chat-link-card.tsx'

/** What came of building a workflow. */
export function BuildFlowCard({ result }: { result: unknown }) {
  // When no record comes out of the parsing, a truthy result is shown as the error, while an empty
  // one falls through to the later cases.
  const flow = parseResult(result)
  // The tool answers with a record, so any other text is what went wrong.
  if (isRecord(flow) ? !flow.success : result) return <BuildFailure error={safeStringify(isRecord(flow) ? flow.error : result)} />
  // An http or https address is opened outside. Anything else is taken as a path in the web app
  // and given one leading slash, so "flows/7" and "/flows/7" both open "/flows/7".
  const url = readGenUIString(flow, 'flow_url')
  if (!url) return <StepRow icon={Workflow}>Built workflow</StepRow>
  const count = fieldsOf(flow).node_count
  return (
    <ChatLinkCard
      icon={Workflow}
      title={readGenUIString(flow, 'flow_name') ?? 'Workflow'}
      description={typeof count === 'number' && count > 0 ? `${count} ${count === 1 ? 'node' : 'nodes'}` : 'Open in web app'}
      onClick={() => (/^https?:\/\//.test(url) ? openOutside(url) : openInWebApp(url.replace(/^\/?/, '/')))}
    />
  )
}

/**
 * An empty error leaves the heading alone on the card; a long one is cut to two lines.
 */
function BuildFailure({ error }: { error: string }) {
  return (
    <div className={cn(CARD_CLASS, 'flex items-center gap-3')}>
      <CardIcon icon={CircleAlert} className="bg-error/50 text-error" />
      <div className="min-w-0">
        <p className="font-medium text-error">Workflow build failed</p>
        {error && <p className="line-clamp-2 text-caption wrap-anywhere text-secondary select-text">{error}</p>}
      </div>
    </div>
  )
}

/*
 * Shows the step in which an e-mail template was used. While the tool runs it is a label only;
 * afterwards it is a row that unfolds into a panel. The panel fetches the template by its id and
 * shows name, subject and body as text, with a button to the template's settings page. Loading,
 * failure and an unknown template each have their own display.
 */
import { ExternalLink } from 'lucide-react'
import type { ChatToolPart } from '#packages/chat-core/model/index.ts'
import { apiClient } from '#packages/openapi-client/index.ts'
import { Button, cn, Skeleton } from '#packages/ui/index.ts'
import { openInWebApp } from '../../../base/navigation/web-address.ts'
import { RunningLabel, StepDisclosure, StepRow } from '../steps/step-row.tsx'
import { LoadFailure } from '../surface/load-failure.tsx'
import { readGenUIString } from '../tools/tool-input.ts'
import { CARD_CLASS } from './chat-link-card.tsx'
import { renderBodyAsPlainText } from './email-text.ts'
import { pathSegment } from './web-app-paths.ts'

/**
 * The widths of the grey bars shown while loading. They also serve as React keys, so no two may be
 * equal.
 */
const PLACEHOLDER_WIDTHS = ['w-1/3', 'w-2/3', 'w-full', 'w-5/6']

interface EmailTemplateCardProps {
  tool: ChatToolPart
  runningLabel: string
  finishedLabel: string
  displayRunning: boolean
}

/** A step that used an e-mail template. The template is fetched only when the user opens the step. */
export function EmailTemplateCard({ tool, runningLabel, finishedLabel, displayRunning }: EmailTemplateCardProps) {
  // The id comes from the tool's input. If it is missing, the unfolded step says so and no request
  // is made.
  const templateId = readGenUIString(tool.input, 'template_id')
  if (displayRunning) {
    return (
      <StepRow>
        <RunningLabel>{runningLabel}</RunningLabel>
      </StepRow>
    )
  }
  return (
    <StepDisclosure label={finishedLabel}>
      <div className={cn(CARD_CLASS, 'mt-2 flex flex-col gap-2 text-secondary')}>
        {templateId ? <EmailTemplatePanel templateId={templateId} /> : 'No template ID provided.'}
      </div>
    </StepDisclosure>
  )
}

function EmailTemplatePanel({ templateId }: { templateId: string }) {
  const { data, isLoading, isError, refetch } = apiClient.EmailsService.useListTemplates({
    requestOptions: { body: { record_id: templateId } }
  })
  // The request names one record, so the first entry of the list is taken. An empty or missing
  // list leaves this undefined, which ends in "Template not found."
  const template = data?.list_data?.[0]?.data
  // The id becomes part of a path further down, so it goes through the path helper first, and a
  // template without a usable id is treated as not found.
  const id = pathSegment(readGenUIString(template, 'id'))
  if (isLoading) return PLACEHOLDER_WIDTHS.map((width) => <Skeleton key={width} className={cn('h-3', width)} />)
  // A failed later fetch does not hide a template that is already there; the failure shows only
  // when there is no data at all.
  if (isError && !data) return <LoadFailure text="Couldn't load the template" retry={refetch} className="p-1" />
  if (!id || typeof template?.name !== 'string') return 'Template not found.'
  return (
    <>
      <div className="flex items-center gap-2">
        <span className="flex-1 truncate font-medium text-primary">{template.name}</span>
        <Button
          variant="text"
          onClick={() => openInWebApp(`/settings/email-templates/${id}`)}
          className="h-auto gap-1 text-caption [&_svg]:size-3"
        >
          Open template
          <ExternalLink aria-hidden />
        </Button>
      </div>
      <Field label="Subject" text={readGenUIString(template, 'subject')} />
      <Field label="Body" text={renderBodyAsPlainText(readGenUIString(template, 'body_html') ?? '')} />
    </>
  )
}

/**
 * Draws nothing for an empty text, so that no label stands without a value under it.
 */
function Field({ label, text }: { label: string; text: string | undefined }) {
  if (!text) return null
  return (
    <div>
      <p className="text-caption">{label}</p>
      <p className="wrap-anywhere whitespace-pre-wrap text-primary select-text">{text}</p>
    </div>
  )
}

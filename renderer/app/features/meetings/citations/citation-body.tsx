/*
 * Renders one cited source in a form chosen by its metadata type: a meeting with its quoted
 * sentences, a mail, or for everything else a page with quotations. Metadata is untyped, so its
 * values are checked before they are shown, and a missing one falls back to another or leaves its
 * element out. Links open in the browser, and the meeting link calls onLeave first.
 */
import { ArrowUpRight, Mail } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'
import { WEBAPP_URL } from '#packages/openapi-client/index.ts'
import { isValidUrl, openInBrowser } from '../../../base/navigation/web-address.ts'
import { isRecord } from '../../../base/storage/json.ts'
import type { CitationRefData } from './citation-map.ts'
import { asString } from './metadata-values.ts'
import { QuotedSentence } from './quoted-sentence.tsx'

interface CitationBodyProps {
  citation: CitationRefData
  /** The user goes on to the cited meeting. */
  onLeave: () => void
}

type Metadata = Record<string, unknown>

/** One source of a preparation. */
export function CitationBody({ citation, onLeave }: CitationBodyProps) {
  const { metadata = {} } = citation
  return (
    <div className="space-y-2">
      {metadata.type === 'meeting_chat' ? (
        <CitedMeeting citation={citation} onLeave={onLeave} />
      ) : metadata.type === 'email_chat' ? (
        <CitedMail metadata={metadata} />
      ) : (
        <CitedPage metadata={metadata} />
      )}
    </div>
  )
}

function CitedMeeting({ citation: { meetingTitle, sources, metadata }, onLeave }: CitationBodyProps) {
  const meetingId = asString(metadata?.meeting_id)
  const open = () => {
    // The title is shown even without a meeting id; a click then does nothing, and onLeave is not
    // called either.
    if (!meetingId) return
    onLeave()
    openInBrowser(`${WEBAPP_URL}/meetings/${encodeURIComponent(meetingId)}?citation_turn_index=${sources[0]?.line ?? 0}&tab=transcripts`)
  }
  return (
    <>
      {meetingTitle && <SourceLink title={meetingTitle} onClick={open} />}
      {sources.map((source, index) => (
        <QuotedSentence key={index} source={source} />
      ))}
    </>
  )
}

function CitedMail({ metadata: { subject, sender, source_text } }: { metadata: Metadata }) {
  // Prefers the name to the mail address. A sender that is no record gives false, which hides the
  // line.
  const from = isRecord(sender) && (asString(sender.name) ?? asString(sender.email))
  const excerpt = asString(source_text)
  return (
    <>
      <p className="flex items-center gap-1.5 font-medium">
        <Mail aria-hidden className="size-3.5 shrink-0 text-secondary" />
        {asString(subject) ?? translate('desktop:citations.email', 'Email')}
      </p>
      {from && <p className="text-x-small text-secondary">{translate('desktop:citations.from', 'From: {{from}}', { from })}</p>}
      {excerpt && <p className="whitespace-pre-line">{excerpt}</p>}
    </>
  )
}

function CitedPage({ metadata }: { metadata: Metadata }) {
  // The plain url counts only for web_chat. Without a valid address the title below is text
  // instead of a link.
  const address = asString(metadata.source_url) ?? (metadata.type === 'web_chat' ? asString(metadata.url) : undefined)
  const title =
    asString(metadata.source_title) ?? asString(metadata.page_title) ?? address ?? translate('desktop:citations.untitled', 'Source')
  // Entries that yield no string add nothing, and a value that is no array gives no quotations.
  const quotations = Array.isArray(metadata.source_texts) ? metadata.source_texts.flatMap((text) => asString(text) ?? []) : []
  return (
    <>
      {isValidUrl(address) ? <SourceLink title={title} onClick={() => openInBrowser(address)} /> : <p className="font-medium">{title}</p>}
      {quotations.map((text, index) => (
        <blockquote key={index} className="border-l-2 pl-2.5 text-secondary">
          {text}
        </blockquote>
      ))}
    </>
  )
}

function SourceLink({ title, onClick }: { title: string; onClick: () => void }) {
  return (
    <button
      type="button"
      className="flex cursor-pointer items-center gap-1 text-left font-medium text-link hover:underline"
      onClick={onClick}
    >
      {title}
      <ArrowUpRight aria-hidden className="size-3.5 shrink-0" />
    </button>
  )
}

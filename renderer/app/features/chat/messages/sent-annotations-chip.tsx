/*
 * Shows how many annotations went with a message, on a small button that opens a numbered list of
 * them. Each entry takes its heading and excerpt from its target through the chat-core helpers,
 * and the comment, if there is one, follows below. The labels for the headings are translated here
 * and passed in.
 */
import { MessageSquare } from 'lucide-react'
import {
  getChatAnnotationExcerpt,
  getChatAnnotationHeading,
  type ChatAnnotation,
  type ChatAnnotationLabels
} from '#packages/chat-core/model/index.ts'
import { translate } from '#packages/i18n/index.ts'
import { Button, Popover, PopoverContent, PopoverTrigger } from '#packages/ui/index.ts'

/** What the user had marked when they sent a message. */
export function SentAnnotationsChip({ annotations }: { annotations: ChatAnnotation[] }) {
  // The popover is at most 24rem high, or as high as the room that Radix measures if that is less,
  // and longer lists scroll inside it. Entries are keyed by their place, which suits a list whose
  // order stays the same; if entries could be moved or removed, a key of their own would be
  // needed.
  return (
    <Popover>
      <PopoverTrigger asChild>
        <Button variant="outline" size="xs" className="rounded-full text-chip [&_svg]:size-3">
          <MessageSquare aria-hidden />
          {annotations.length === 1 ? '1 annotation' : `${annotations.length} annotations`}
        </Button>
      </PopoverTrigger>
      <PopoverContent
        side="top"
        align="end"
        aria-label="Annotations"
        className="max-h-[min(24rem,var(--radix-popover-content-available-height))] w-96 overflow-y-auto p-3"
      >
        <ol className="list-decimal space-y-3 pl-5 text-table-cell wrap-anywhere whitespace-pre-wrap select-text marker:text-secondary">
          {annotations.map((annotation, place) => (
            <Annotation key={place} {...annotation} />
          ))}
        </ol>
      </PopoverContent>
    </Popover>
  )
}

/**
 * Heading, excerpt and comment come in this order, and the last two may be missing.
 */
function Annotation({ target, comment }: ChatAnnotation) {
  // Only null leaves the excerpt out, so an empty string would still draw its bordered line. The
  // comment is tested for truth instead, so an empty one draws neither its label nor its
  // paragraph.
  const excerpt = getChatAnnotationExcerpt(target)
  return (
    <li>
      <p className="font-medium">{getChatAnnotationHeading(target, headingLabels())}</p>
      {excerpt !== null && <p className="mt-1 border-l-2 pl-2 text-secondary">{excerpt}</p>}
      {comment && (
        <>
          <p className="mt-1.5 text-caption text-secondary">Comment</p>
          <p>{comment}</p>
        </>
      )}
    </li>
  )
}

/**
 * Built anew at each call, so the words are looked up when an annotation is drawn and not once
 * when the module loads.
 */
function headingLabels(): ChatAnnotationLabels {
  return {
    selectedText: translate('desktop:sentAnnotationsChip.selectedText', 'Selected text'),
    // A function, because the number is known only when a heading is made. For page 3 the default
    // wording becomes 'Page 3'.
    page: (page) => translate('desktop:sentAnnotationsChip.page', 'Page {{page}}', { page }),
    elementKinds: {
      heading: translate('desktop:sentAnnotationsChip.elementKind.heading', 'Heading'),
      paragraph: translate('desktop:sentAnnotationsChip.elementKind.paragraph', 'Paragraph'),
      image: translate('desktop:sentAnnotationsChip.elementKind.image', 'Image'),
      table: translate('desktop:sentAnnotationsChip.elementKind.table', 'Table'),
      button: translate('desktop:sentAnnotationsChip.elementKind.button', 'Button'),
      link: translate('desktop:sentAnnotationsChip.elementKind.link', 'Link'),
      element: translate('desktop:sentAnnotationsChip.elementKind.element', 'Element')
    }
  }
}

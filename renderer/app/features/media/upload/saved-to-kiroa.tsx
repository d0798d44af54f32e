import { Cloud } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'

export function savedToKiroaText(): string {
  return translate('desktop:meetingMediaPreview.serverCopy', 'Saved to Kiroa')
}

/** The folded row's status of a video that the backend holds. */
export function SavedToKiroa() {
  return (
    <span className="inline-flex items-center gap-1">
      <Cloud aria-hidden className="size-3.5 text-success" />
      {savedToKiroaText()}
    </span>
  )
}

/*
 * Shows a neutral badge for an ended meeting; the caller decides when it appears.
 */
import { translate } from '#packages/i18n/index.ts'
import { Badge } from '#packages/ui/index.ts'

export function EndedBadge({ className }: { className?: string }) {
  return (
    <Badge variant="neutral" className={className}>
      {translate('desktop:liveAssist.ended', 'Meeting ended')}
    </Badge>
  )
}

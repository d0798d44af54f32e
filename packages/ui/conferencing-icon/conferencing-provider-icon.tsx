import { resolveConferencingProvider, type ConferencingProvider } from '#packages/conferencing/index.ts'
import { translate } from '#packages/i18n/index.ts'
import { Video } from 'lucide-react'
import type { ComponentType, SVGAttributes } from 'react'
import { cn } from '../cn.ts'
import { GoogleMeetMark, MicrosoftTeamsMark, SlackGlyph, ZoomMark } from './brand-marks.tsx'

const icons: Record<ConferencingProvider, { Icon: ComponentType<SVGAttributes<SVGSVGElement>>; color?: string }> = {
  gmeet: { Icon: GoogleMeetMark },
  zoom: { Icon: ZoomMark },
  teams: { Icon: MicrosoftTeamsMark },
  slack: { Icon: SlackGlyph, color: 'text-primary' },
  generic: { Icon: Video, color: 'text-secondary' }
}

export interface ConferencingProviderIconProps {
  /** A provider, or the free text of a calendar. Whoever has the meeting's link too finds out the provider first. */
  provider?: string | null
  /** Hides the icon from screen readers, for a place that names the service anyway. */
  decorative?: boolean
  className?: string
}

/** Shows on which service a meeting takes place. */
export function ConferencingProviderIcon({ provider: platform, decorative = false, className }: ConferencingProviderIconProps) {
  const { provider, label } = resolveConferencingProvider(platform)
  const { Icon, color } = icons[provider]
  const name = provider === 'generic' ? translate('pkg-ui:conferencingProviderIcon.generic', 'Video conference') : label
  return (
    <Icon
      {...(decorative ? { 'aria-hidden': true } : { role: 'img', 'aria-label': name })}
      className={cn('size-3.5 shrink-0', color, className)}
    />
  )
}

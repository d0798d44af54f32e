/*
 * Judges from a meeting's record alone whether it can be prepared for, and keeps the icon and
 * wording of each reason against it. An ordered list of tests yields a code, and the code picks
 * the notice that the hook returns. The SKIPPED notice has no test here: the preparation tab picks
 * it by the status of the preparation itself.
 */
import { Calendar, CircleAlert, CircleX, Info, Phone, type LucideIcon } from 'lucide-react'
import { useMemo } from 'react'
import { translate } from '#packages/i18n/index.ts'
import type { Meeting } from '#packages/openapi-client/operations/index.ts'

/** Why a meeting has no preparation. */
export interface EligibilityNotice {
  icon: LucideIcon
  title: string
  description: string
  variant: 'warning' | 'default' | 'info'
}

/**
 * Shared by the notices below, except INTERNAL_MEETING, which has a title of its own.
 */
const title = translate('desktop:meetingPrep.notAvailable', 'Pre-meeting prep not available')

/**
 * `satisfies` checks the shape of each notice but keeps the exact keys, from which `Obstacle` is
 * derived.
 */
export const ELIGIBILITY_UI_CONFIGS = {
  NO_START_TIME: {
    icon: Calendar,
    title,
    description: translate('desktop:meetingPrep.noStartTime', 'This meeting does not have a scheduled start time.'),
    variant: 'warning'
  },
  CANCELED: {
    icon: CircleX,
    title,
    description: translate('desktop:meetingPrep.canceled', 'This meeting has been canceled.'),
    variant: 'warning'
  },
  COMPLETED: {
    icon: CircleAlert,
    title,
    description: translate(
      'desktop:meetingPrep.completed',
      'This meeting has already been completed. Use the Summary view to review meeting insights.'
    ),
    variant: 'default'
  },
  NO_SHOW: {
    icon: CircleAlert,
    title,
    description: translate('desktop:meetingPrep.noShow', 'This meeting was marked as a no-show.'),
    variant: 'default'
  },
  PHONE_CALL: {
    icon: Phone,
    title,
    description: translate(
      'desktop:meetingPrep.phoneCall',
      'Meeting preparation is designed for video meetings. Phone calls are not supported.'
    ),
    variant: 'info'
  },
  INTERNAL_MEETING: {
    icon: Info,
    title: translate('desktop:meetingPrep.internalTitle', 'Meeting prep not available'),
    description: translate(
      'desktop:meetingPrep.internal',
      'Meeting preparation is only available for meetings with external participants.'
    ),
    variant: 'info'
  },
  SKIPPED: {
    icon: CircleAlert,
    title,
    description: translate('desktop:meetingPrep.skipped', 'Meeting preparation could not be generated for this meeting.'),
    variant: 'default'
  }
} satisfies Record<string, EligibilityNotice>

type Obstacle = keyof typeof ELIGIBILITY_UI_CONFIGS

/** The first that holds is the one that the user is told. */
const OBSTACLES: [Obstacle, (meeting: Meeting) => boolean][] = [
  ['NO_START_TIME', (meeting) => !meeting.starts_at],
  ['CANCELED', (meeting) => meeting.meeting_status === 'canceled'],
  ['COMPLETED', (meeting) => meeting.meeting_status === 'completed'],
  ['NO_SHOW', (meeting) => meeting.is_no_show === true],
  ['PHONE_CALL', (meeting) => meeting.meeting_platform === 'phone'],
  ['INTERNAL_MEETING', (meeting) => meeting.is_sales_meeting === false && meeting.is_external_meeting === false]
]

/**
 * `uiConfig` is there exactly when `isEligible` is false.
 */
export interface MeetingEligibility {
  isEligible: boolean
  code: Obstacle | 'ELIGIBLE'
  uiConfig?: EligibilityNotice
}

/** Whether a meeting can be prepared for, and if not, why. */
export function useMeetingEligibility(meeting: Meeting | undefined): MeetingEligibility {
  return useMemo(() => {
    // A canceled phone call gives CANCELED, because that test stands before PHONE_CALL. An
    // internal meeting needs both flags to be exactly false, so a missing flag is no obstacle.
    // Without a meeting, or without a match, the empty array leaves `code` undefined and the
    // meeting counts as eligible.
    const [code] = (meeting && OBSTACLES.find(([, holds]) => holds(meeting))) ?? []
    return code ? { isEligible: false, code, uiConfig: ELIGIBILITY_UI_CONFIGS[code] } : { isEligible: true, code: 'ELIGIBLE' }
  }, [meeting])
}

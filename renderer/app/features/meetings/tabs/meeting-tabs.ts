import { translate } from '#packages/i18n/index.ts'
import type { PreMeetingPrep } from '#packages/openapi-client/operations/index.ts'
import type { MeetingTab } from '../meeting-search.ts'
import type { MeetingStage } from './meeting-stage.ts'

export interface MeetingTabEntry {
  key: MeetingTab
  label: string
}

const SUMMARY: MeetingTabEntry = { key: 'summary', label: translate('desktop:meeting.tabs.summary', 'Summary') }
const NOTES: MeetingTabEntry = { key: 'notes', label: translate('desktop:meeting.tabs.notes', 'Notes') }
const MEETING_PREP: MeetingTabEntry = { key: 'meeting-prep', label: translate('desktop:meeting.tabs.meetingPrep', 'Meeting prep') }

export const MEETING_CONTENT_SEGMENTS = [SUMMARY, NOTES]

const STAGE_TAB_CONFIGS: Record<MeetingStage, MeetingTabEntry[]> = {
  'before-during': [NOTES, MEETING_PREP],
  'past-recorded': [SUMMARY, NOTES],
  'past-unrecorded': [NOTES]
}

/** The tabs of a meeting's page. The summary stands first whenever there is one to show, and nowhere otherwise. */
export function getAvailableMeetingTabs(
  stage: MeetingStage,
  summaryShown: boolean,
  { includeMeetingPrep = true }: { includeMeetingPrep?: boolean } = {}
): MeetingTabEntry[] {
  const others = STAGE_TAB_CONFIGS[stage].filter((tab) => tab !== SUMMARY && (includeMeetingPrep || tab !== MEETING_PREP))
  return summaryShown ? [SUMMARY, ...others] : others
}

/** The tab that opens: the one that the user chose last beats the one that a link asks for. */
export function getPreferredMeetingTab(tabs: MeetingTabEntry[], requested?: MeetingTab, remembered?: MeetingTab): MeetingTab {
  const wishes = [remembered, requested === 'meeting-prep' ? requested : undefined, 'summary', requested] as const
  return wishes.find((wish) => tabs.some(({ key }) => key === wish)) ?? tabs[0]?.key ?? 'notes'
}

interface PrepAvailability {
  isAllowed: boolean
  /** It is not known yet whether the meeting has a preparation. */
  isLoading: boolean
  isGenerating: boolean
}

/** A meeting without a preparation has the tab too, which then offers to make one. */
export function shouldIncludeMeetingPrepTab(prep: PrepAvailability & { status: PreMeetingPrep['status'] | undefined }): boolean {
  if (!prep.isAllowed) return false
  return prep.isGenerating || (!prep.isLoading && prep.status !== 'FAILED' && prep.status !== 'SKIPPED')
}

interface TabWishes {
  isPastMeeting: boolean
  requestedTab: MeetingTab | undefined
  rememberedTab: MeetingTab | undefined
  isRememberedTabAvailable: boolean
}

/** Whether the choice of a tab has to wait, because it may fall on a preparation that is not known yet. */
export function shouldWaitForMeetingPrepAvailability(page: PrepAvailability & TabWishes): boolean {
  if (!page.isAllowed || page.isPastMeeting || !page.isLoading || page.isGenerating) return false
  if (page.rememberedTab === 'meeting-prep') return true
  return !(page.rememberedTab && page.isRememberedTabAvailable) && page.requestedTab === 'meeting-prep'
}

/*
 * Follows a meeting from its times to the tab that opens: the state gives the stage, the stage the
 * tabs on offer, and the wishes pick one of them. The rules on waiting for a preparation and on
 * unknown stored or received values are checked beside that. Nothing is rendered, as these are
 * plain functions.
 */
import { expect, it } from 'vitest'
import type { Meeting } from '#packages/openapi-client/operations/index.ts'
import type { MeetingTab } from '../meeting-search.ts'
import { determineMeetingStage, determineMeetingState, getActiveAnalysisStage } from './meeting-stage.ts'
import { sanitizeMeetingTabPreferences } from './meeting-tab-preferences.ts'
import {
  getAvailableMeetingTabs,
  getPreferredMeetingTab,
  shouldIncludeMeetingPrepTab,
  shouldWaitForMeetingPrepAvailability
} from './meeting-tabs.ts'

/**
 * The real clock lies between the two, which matters because determineMeetingState compares with
 * Date.now().
 */
const [EARLIER, LATER] = ['2000-01-01T00:00:00Z', '2999-01-01T00:00:00Z']

it.each<[Partial<Meeting>, boolean, string]>([
  [{ starts_at: LATER }, false, 'notes meeting-prep'],
  [{ starts_at: EARLIER }, true, 'summary notes meeting-prep'],
  [{ starts_at: EARLIER, ends_at: LATER }, false, 'notes meeting-prep'],
  [{ starts_at: EARLIER, ends_at: EARLIER, is_recorded: true }, false, 'notes'],
  [{ starts_at: LATER, ended_at: EARLIER }, true, 'summary notes'],
  [{}, false, 'notes']
])('gives %j, summary %s, the tabs %s', (fields, hasSummary, tabs) => {
  // An ended_at wins over the planned times: the fifth row starts in the future and is past all
  // the same. The fourth is recorded but has no summary to show, so only the notes are left.
  const stage = determineMeetingStage(determineMeetingState({ id: 'm', ...fields }), fields.is_recorded === true)
  expect(getAvailableMeetingTabs(stage, hasSummary).map(({ key }) => key)).toEqual(tabs.split(' '))
})

// Asking for the notes ranks below the summary, asking for the preparation above it. In the last
// row neither wish is on offer, so the summary opens.
it.each<[boolean, MeetingTab | undefined, MeetingTab | undefined, MeetingTab]>([
  [true, 'notes', undefined, 'summary'],
  [true, 'meeting-prep', undefined, 'meeting-prep'],
  [true, 'meeting-prep', 'notes', 'notes'],
  [false, 'meeting-prep', 'meeting-prep', 'summary']
])('with prep %s, asked for %s and remembering %s, opens %s', (includeMeetingPrep, requested, remembered, tab) => {
  expect(getPreferredMeetingTab(getAvailableMeetingTabs('before-during', true, { includeMeetingPrep }), requested, remembered)).toBe(tab)
})

it('offers the preparation unless it has failed, and waits for it only where it could open', () => {
  const prep = { isAllowed: true, isLoading: false, isGenerating: false }
  expect([undefined, 'FAILED' as const].map((status) => shouldIncludeMeetingPrepTab({ ...prep, status }))).toEqual([true, false])
  expect(shouldIncludeMeetingPrepTab({ ...prep, isGenerating: true, status: 'SKIPPED' })).toBe(true)

  const loading = { ...prep, isLoading: true, isPastMeeting: false, requestedTab: 'meeting-prep' as const }
  const waits = (rememberedTab: MeetingTab) =>
    shouldWaitForMeetingPrepAvailability({ ...loading, rememberedTab, isRememberedTabAvailable: rememberedTab === 'notes' })
  // Remembered notes are available and settle the choice. A remembered summary is not, so the
  // requested preparation counts again and has to be waited for.
  expect([waits('meeting-prep'), waits('notes'), waits('summary')]).toEqual([true, false, true])
})

it('trusts neither a stored tab nor a stage that it does not know', () => {
  expect(sanitizeMeetingTabPreferences({ '': 'notes', ann: 'Notes', ben: 'summary' })).toEqual({ ben: 'summary' })
  // An array is refused as a whole, though its index and value would pass the filter as an entry.
  expect(sanitizeMeetingTabPreferences(['notes'])).toEqual({})
  const stageOf = (meeting_status: string, analysis_stage: string) => getActiveAnalysisStage({ id: 'm', meeting_status, analysis_stage })
  expect([stageOf('analyzing', 'transcribing'), stageOf('analyzing', 'new'), stageOf('completed', 'transcribing')]).toEqual([
    'transcribing',
    null,
    null
  ])
})

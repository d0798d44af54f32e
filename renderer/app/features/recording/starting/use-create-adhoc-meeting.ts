import { useRouter } from '@tanstack/react-router'
import { useCallback } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { apiClient } from '#packages/openapi-client/index.ts'
import { toast } from '#packages/ui/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { useCurrentUser } from '../../../base/session/session-provider.tsx'
import { useRunning } from '../../../base/time/use-running.ts'
import { withTimeout } from '../../../base/time/with-timeout.ts'
import { parseMeetingIdFromPathname } from '../../meeting-records/meeting-route-id.ts'
import { meetingRouteIdForLocalDraft } from '../../notes/drafts/draft-route.ts'
import { DEFAULT_LOCAL_NOTE_TITLE } from '../../notes/drafts/draft-title.ts'
import { isTypedAhead, typeInto } from '../../notes/editing/type-ahead.ts'
import { errorKindOf, safeUrlHost, trackAdhocBotUrlFailed, trackAdhocBotUrlSucceeded } from '../analytics/bot-events.ts'
import { useRecordingReplacementStore } from '../state/recording-replacement-store.ts'
import { tellFailure } from '../tell-failure.ts'
import { beginPress, withdraw } from './presses.ts'

/** The request itself waits longer, for a note whose words are kept meanwhile. */
const BOT_LIMIT_MS = 30_000

/** The new note that was asked for and has not opened. If it never does, the next one gets what was typed for it. */
let awaitedDraftId: string | undefined

/** The new note that is opening: one at a time, whichever button asks for it. */
let openingDraftId: string | undefined

/** Opens a new note, whose page starts the recording; or, given a meeting's link, a new meeting that a bot records. It never fails. */
export function useCreateAdhocMeeting() {
  const router = useRouter()
  const { id: userId, organization_id: orgId } = useCurrentUser()
  const { mutateAsync: createMeeting } = apiClient.MeetingService.useCreateAdhocMeeting()
  const [isCreating, runCreation] = useRunning()

  const openNewNote = useCallback(
    async (draftId: string) => {
      openingDraftId = draftId
      const meetingId = meetingRouteIdForLocalDraft(draftId)
      const press = beginPress({ meetingId, meetingTitle: DEFAULT_LOCAL_NOTE_TITLE, mode: 'adhoc', action: 'start' })
      try {
        const { createLocalNoteDraft } = await import('../../notes/drafts/open-draft.ts')
        awaitedDraftId = undefined
        const draft = createLocalNoteDraft(orgId, userId, draftId)
        const { provisioningBlocked, provisioningError } = draft.getSnapshot()
        if (provisioningBlocked) throw new Error(provisioningError ?? '')
        await router.navigate({ to: '/meetings/$meetingId', params: { meetingId }, search: { tab: 'notes' } })
        // The user may have turned to another page meanwhile. The note's own goes on with the start.
        if (parseMeetingIdFromPathname(router.state.location.pathname) !== meetingId) withdraw(press)
      } catch (error) {
        withdraw(press)
        tellFailure(translate('desktop:recording.transcriptionFailed', 'Failed to start transcription'), error)
      } finally {
        openingDraftId = undefined
      }
    },
    [orgId, router, userId]
  )

  const sendBot = useCallback(
    async (meetingUrl: string) => {
      const url_host = safeUrlHost(meetingUrl)
      try {
        const body = { title: DEFAULT_LOCAL_NOTE_TITLE, origin_platform: 'DESKTOP', meeting_url: meetingUrl } as const
        const { meeting_id } = await withTimeout(createMeeting({ body }), BOT_LIMIT_MS)
        detach(
          router.navigate({ to: '/meetings/$meetingId', params: { meetingId: meeting_id }, search: { freshlyCreated: true } }),
          'open the meeting'
        )
        toast({
          title: translate('desktop:recording.botScheduled.title', 'Bot scheduled to join meeting'),
          description: translate(
            'desktop:recording.botScheduled.description',
            'Please give up to 2 minutes for the bot to join the meeting.'
          )
        })
        trackAdhocBotUrlSucceeded({ url_host, meeting_id })
      } catch (error) {
        tellFailure(translate('desktop:recording.botFailed', 'Failed to add bot'), error)
        trackAdhocBotUrlFailed({ url_host, error_kind: errorKindOf(error) })
      }
    },
    [createMeeting, router]
  )

  const createAndNavigate = useCallback(
    async ({ meetingUrl }: { meetingUrl?: string } = {}) => {
      if (isCreating) return
      if (meetingUrl) return await runCreation(() => sendBot(meetingUrl))
      const { pending, requestStart } = useRecordingReplacementStore.getState()
      const draftId = openingDraftId ?? (awaitedDraftId ??= crypto.randomUUID())
      typeInto(draftId)
      if (openingDraftId || pending?.targetMeetingId === null) return
      if (isTypedAhead(draftId)) tellOfEarlierWords()
      requestStart({
        targetMeetingId: null,
        targetTitle: 'a new untitled meeting',
        mode: 'adhoc',
        start: () => openNewNote(draftId)
      })
    },
    [isCreating, openNewNote, runCreation, sendBot]
  )

  return { createAndNavigate, isCreating }
}

/** Otherwise they would turn up in another meeting by surprise. */
function tellOfEarlierWords(): void {
  toast({
    title: 'What you typed before comes into this note',
    description: 'It was meant for a new note that did not open.'
  })
}

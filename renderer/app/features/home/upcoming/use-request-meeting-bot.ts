/*
 * Requests the notetaker bot for a meeting and reports the outcome both to the user and to
 * analytics. `requestBot` runs `send` inside `runRequest`, and returns at once. A failure offers a
 * retry that calls `requestBot` with the same request, so a second attempt takes the whole path
 * again and is tracked as a new one.
 */
import { translate } from '#packages/i18n/index.ts'
import { apiClient } from '#packages/openapi-client/index.ts'
import { toast } from '#packages/ui/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { FeatureFlag } from '../../../base/feature-flags/feature-flag.ts'
import { useFeatureFlag } from '../../../base/feature-flags/use-feature-flag.ts'
import { useNotificationPreferences } from '../../../base/preferences/use-notification-preferences.ts'
import { useRunning } from '../../../base/time/use-running.ts'
import {
  errorKindOf,
  trackMeetingBotRequestFailed,
  trackMeetingBotRequestInitiated,
  trackMeetingBotRequestSucceeded
} from '../../recording/analytics/bot-events.ts'
import { tellFailure } from '../../recording/tell-failure.ts'

interface BotRequest {
  meetingId: string
  source: 'start_now'
  /**
   * When this is null or left out, the moment of sending is used, and a retry then takes a new
   * moment.
   */
  startsAt?: string | null
}

/** Whether the user wants to be offered the notetaker bot beside recording on this device. */
export function useBotRecordingEnabled(): boolean {
  const isAvailable = useFeatureFlag(FeatureFlag.BOT_RECORDING_ON_DEMAND_V_OCT2026)
  const { preferences } = useNotificationPreferences()
  // Preferences that are still undefined count as a no, so the offer needs both the flag and the
  // stored wish.
  return Boolean(isAvailable && preferences?.preferBotRecording)
}

/** Asks for the notetaker bot to join a meeting, and tells the user what came of it. */
export function useRequestMeetingBot() {
  const { mutateAsync: attachBot } = apiClient.MeetingService.useAttachBot()
  const [isRequesting, runRequest] = useRunning()

  function requestBot(request: BotRequest): void {
    detach(
      runRequest(() => send(request)),
      'request the notetaker'
    )
  }

  // A rejected request is caught and told here, so it does not travel on to `detach`.
  async function send(request: BotRequest): Promise<void> {
    const { meetingId: meeting_id, source, startsAt } = request
    trackMeetingBotRequestInitiated({ source, meeting_id })
    try {
      await attachBot({ body: { meeting_id, is_verbal_consent_granted: true, starts_at: startsAt ?? new Date().toISOString() } })
      toast({ variant: 'success', title: translate('desktop:home.bot.requested', 'Notetaker requested') })
      trackMeetingBotRequestSucceeded({ source, meeting_id })
    } catch (error) {
      trackMeetingBotRequestFailed({ source, meeting_id, error_kind: errorKindOf(error) })
      // The retry goes through `requestBot` and not straight to `send`, so it too counts as
      // running.
      const action = { label: translate('shared:actions.retry', 'Retry'), onClick: () => requestBot(request) }
      tellFailure(translate('desktop:home.bot.failed', 'Couldn’t request the notetaker'), error, undefined, { action })
    }
  }

  return { requestBot, isRequesting }
}

/*
 * Shows an offer to install the browser extension when the speaker status holds a suggestion for
 * this very meeting. The status hook supplies both the suggestion and the two actions, installing
 * and dismissing, so the component keeps no state and disappears once the status says dismissed.
 */
import { Puzzle, X } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'
import { Button, IconButton } from '#packages/ui/index.ts'
import { FeatureFlag } from '../../../base/feature-flags/feature-flag.ts'
import { useFeatureFlag } from '../../../base/feature-flags/use-feature-flag.ts'
import { useSpeakerIdentificationStatus } from '../../speakers/use-speaker-identification-status.ts'

/** Offers the browser extension on the page of a meeting whose speakers had no names without it. */
export function SpeakerNamesExtensionBanner({ meetingId }: { meetingId: string }) {
  // Compared with true, so that a flag whose value is still undefined counts as off.
  const enabled = useFeatureFlag(FeatureFlag.SPEAKER_IDENTIFICATION_V_OCT2026) === true
  // Hooks must run on each render, so this one is called before the early return and is told
  // through enabled whether to work.
  const { status, installExtension, dismissExtensionSuggestion } = useSpeakerIdentificationStatus({ poll: false, enabled })
  const suggestion = status?.extensionSuggestion
  // Without a suggestion the left side is undefined, which never equals the meeting's id, so this
  // check also covers a status that has not arrived.
  if (!enabled || suggestion?.meetingId !== meetingId || suggestion.bannerDismissed) return null

  return (
    <div className="mb-6 flex items-center gap-2 rounded-container border bg-secondary py-1.5 pr-1.5 pl-3 text-table-cell">
      <Puzzle aria-hidden className="size-4 shrink-0 text-secondary" />
      <p className="min-w-0 flex-1">
        {translate('desktop:meetings.speakerNamesExtensionBanner', 'Install the Kiroa extension to see who’s speaking in {{browser}}.', {
          browser: suggestion.browser
        })}
      </p>
      <Button variant="outline" size="sm" onClick={installExtension}>
        {translate('desktop:meetings.speakerNamesExtensionInstall', 'Install')}
      </Button>
      <IconButton
        icon={X}
        variant="ghost"
        size="sm"
        aria-label={translate('desktop:meetings.speakerNamesExtensionDismiss', 'Dismiss')}
        onClick={() => dismissExtensionSuggestion(meetingId)}
      />
    </div>
  )
}

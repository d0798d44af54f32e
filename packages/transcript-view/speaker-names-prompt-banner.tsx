/*
 * Shows a short request with one button to allow and one to dismiss, and hands both decisions to
 * the parent. It keeps no state, so it stays until the parent stops rendering it.
 */
import { ShieldCheck, X } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'
import { Button } from '#packages/ui/index.ts'

interface SpeakerNamesPromptBannerProps {
  /**
   * Called without the click event, like `onDismiss`.
   */
  onAllow: () => void
  onDismiss: () => void
}

/** Asks for the access that lets the app read who is speaking in the meeting app. */
export function SpeakerNamesPromptBanner({ onAllow, onDismiss }: SpeakerNamesPromptBannerProps) {
  // The dismiss button holds only a hidden icon, so its `aria-label` is the one name a screen
  // reader has for it.
  return (
    <div className="flex shrink-0 items-start gap-2 border-b border-light px-4 py-2.5">
      <ShieldCheck aria-hidden className="size-4 shrink-0 text-secondary" />
      <div className="min-w-0 flex-1 space-y-2">
        <p className="text-x-small">
          {translate('desktop:speakerNamesPromptBanner.text', 'Allow Accessibility access to see who’s speaking.')}
        </p>
        <Button variant="outline" size="xs" onClick={() => onAllow()}>
          {translate('desktop:speakerNamesPromptBanner.allow', 'Allow access')}
        </Button>
      </div>
      <Button
        variant="ghost"
        size="icon"
        aria-label={translate('desktop:speakerNamesPromptBanner.dismiss', 'Dismiss')}
        onClick={() => onDismiss()}
      >
        <X aria-hidden />
      </Button>
    </div>
  )
}

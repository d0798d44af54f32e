import { cn } from '#packages/ui/index.ts'
import { MeetingPrivacyFlyout, type MeetingPrivacyFlyoutProps } from '../privacy/meeting-privacy-flyout.tsx'

interface MeetingPrivacyInlineToggleProps extends Omit<MeetingPrivacyFlyoutProps, 'alwaysVisible' | 'className'> {
  showSeparator?: boolean
  /** The toggle stands in the top bar's group of controls, which has the border. */
  grouped?: boolean
}

/** Who may open the meeting, as its page shows it. */
export function MeetingPrivacyInlineToggle({ showSeparator = true, grouped = false, ...meeting }: MeetingPrivacyInlineToggleProps) {
  return (
    <span className="inline-flex items-center gap-2">
      {showSeparator && (
        <span aria-hidden className="text-secondary">
          ·
        </span>
      )}
      <MeetingPrivacyFlyout
        {...meeting}
        alwaysVisible
        className={cn('h-7 gap-1.5 px-2.5 text-primary', grouped ? 'rounded-none' : 'border-input-border-default shadow-xs')}
      />
    </span>
  )
}

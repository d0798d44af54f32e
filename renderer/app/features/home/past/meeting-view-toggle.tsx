/*
 * Shows the chosen meeting scope as an icon button and opens a menu to change it. The component
 * keeps no choice of its own: the value comes from the parent, and a new choice goes back through
 * onChange. The button and the menu take their icons and labels from the same table.
 */
import { User, Users } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuTrigger,
  ResponsiveToolbarButton
} from '#packages/ui/index.ts'
import { isMeetingViewType, type MeetingViewType } from './use-meeting-view-toggle.ts'

/**
 * The keys are the values handed to onChange, and their order is the order of the options in the
 * menu.
 */
const MEETING_VIEW = {
  my: { label: translate('desktop:home.scope.my', 'My meetings'), Icon: User },
  all: { label: translate('desktop:home.scope.all', 'All meetings'), Icon: Users }
}

/** Chooses between the user's own meetings and all that they may see. */
export function MeetingViewToggle({ value, onChange }: { value: MeetingViewType; onChange(value: MeetingViewType): void }) {
  const { label, Icon } = MEETING_VIEW[value]
  // The radio group hands over a plain string, so it is narrowed to a known scope first. Choosing
  // the scope already in use reports nothing, which spares the parent a needless change.
  const choose = (chosen: string) => {
    if (isMeetingViewType(chosen) && chosen !== value) onChange(chosen)
  }
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <ResponsiveToolbarButton
          icon={Icon}
          label={label}
          iconOnly
          showTooltip
          data-testid="meeting-view-toggle"
          aria-label={translate('desktop:home.scope.chosen', 'Meeting scope: {{label}}', { label })}
          className="text-secondary"
        />
      </DropdownMenuTrigger>
      <DropdownMenuContent align="start" collisionPadding={16} className="min-w-44">
        <DropdownMenuLabel className="text-caption text-secondary">
          {translate('desktop:home.scope.title', 'Meeting scope')}
        </DropdownMenuLabel>
        <DropdownMenuRadioGroup value={value} onValueChange={choose}>
          {Object.entries(MEETING_VIEW).map(([scope, option]) => (
            <DropdownMenuRadioItem key={scope} value={scope} indicator="check" className="gap-2">
              <option.Icon aria-hidden className="text-secondary" />
              {option.label}
            </DropdownMenuRadioItem>
          ))}
        </DropdownMenuRadioGroup>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

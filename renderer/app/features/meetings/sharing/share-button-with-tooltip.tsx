/*
 * Draws the share button from plain flags and holds no state of its own. One of four faces is
 * picked for the icon and the text, while the tooltip either says what a press will do or why it
 * can't be pressed. When the plan is the obstacle, the tooltip contains a button of its own that
 * leads to the remedy.
 */
import { Check, Link, Lock, Share } from 'lucide-react'
import { Button, cn, Tooltip, TooltipContent, TooltipTrigger } from '#packages/ui/index.ts'

/** What the button shows and is called in each state: as an icon alone, and with a label. */
const FACES = {
  loading: { Icon: undefined, name: 'Preparing public meeting link', label: 'Creating…' },
  copied: { Icon: Check, name: 'Public meeting link copied', label: 'Copied' },
  shared: { Icon: Link, name: 'Copy public meeting link', label: 'Copy link' },
  unshared: { Icon: Share, name: 'Create and copy public meeting link', label: 'Share' }
}

interface ShareButtonWithTooltipProps {
  /**
   * Also true for a meeting that wasn't recorded. `hasBlockingIssues` tells the two reasons apart,
   * and has no effect while this is false.
   */
  isDisabled: boolean
  /** The button is disabled because of the organisation's plan. */
  hasBlockingIssues?: boolean
  onResolveIssues?: () => void
  isShared?: boolean
  isCopied?: boolean
  /** Only the icon, for the top bar's group of controls. */
  grouped?: boolean
  isLoading?: boolean
  onClick: () => void
  /**
   * Replaces the standard tooltip only while the button is enabled and nothing has just been
   * copied.
   */
  tooltipLabel?: string
}

/** The button that shares a meeting. Its tooltip also says why it can't be pressed. */
export function ShareButtonWithTooltip(props: ShareButtonWithTooltipProps) {
  const { isDisabled, isShared = false, isCopied = false, grouped = false, isLoading = false, onClick } = props
  // The order matters, since several flags can be true at once. After a first link is made and
  // copied, `isShared` and `isCopied` both hold, so "Copied" shows first and gives way to "Copy
  // link" when `isCopied` falls. Loading outranks both.
  const face = isLoading ? FACES.loading : isCopied ? FACES.copied : isShared ? FACES.shared : FACES.unshared
  // Without its label, the unshared state shows the link icon too. The loading face has no icon
  // and keeps none.
  const Icon = grouped && face === FACES.unshared ? Link : face.Icon
  // The span is the tooltip's trigger because a disabled button gets no pointer events, and the
  // explanation is needed just then. The status element stays mounted and only its text changes,
  // which lets screen readers announce the copy. An `aria-label` is set only for the grouped form,
  // where no visible label names the button.
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <span className="relative inline-flex">
          <Button
            variant={grouped ? 'ghost' : 'outline'}
            size="sm"
            aria-label={grouped ? face.name : undefined}
            disabled={isDisabled}
            isLoading={isLoading}
            className={cn(
              grouped && 'w-8 rounded-none px-0 [&_svg]:size-3.5',
              isCopied && 'text-success',
              isCopied && !grouped && 'bg-success'
            )}
            onClick={onClick}
          >
            {Icon && <Icon aria-hidden />}
            {!grouped && face.label}
          </Button>
          <span role="status" aria-live="polite" className="sr-only">
            {isCopied && FACES.copied.name}
          </span>
        </span>
      </TooltipTrigger>
      <TooltipContent collisionPadding={8}>
        <Explanation {...props} />
      </TooltipContent>
    </Tooltip>
  )
}

function Explanation({ isDisabled, hasBlockingIssues, onResolveIssues, isShared, isCopied, tooltipLabel }: ShareButtonWithTooltipProps) {
  // Success comes first, then the caller's own text, then the standard wording for a known or a
  // new link.
  if (!isDisabled) return isCopied ? 'Link copied' : (tooltipLabel ?? (isShared ? 'Copy public link' : 'Create and copy public link'))
  // Disabled without a plan issue leaves the missing recording as the reason. If both apply, the
  // plan's explanation below is shown.
  if (!hasBlockingIssues) return 'Meeting was not recorded'
  return (
    <Button
      variant="link"
      className="h-auto p-0 text-x-small text-inverse [&_svg]:size-3"
      onClick={(event) => {
        // React events bubble through the component tree even out of a portal, so this keeps the
        // click from handlers further up.
        event.stopPropagation()
        onResolveIssues?.()
      }}
    >
      <Lock aria-hidden />
      Upgrade plan to share meetings
    </Button>
  )
}

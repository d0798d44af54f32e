/*
 * Draws the recording widget's capsule from plain descriptions: one button for the panel, then a
 * secondary and a primary control where the caller gives them. The secondary one is either a
 * button or a status that cannot be pressed, and both share ActionFace with the primary one. What
 * a control says and does is the caller's to decide; what is added here is that the primary button
 * rests for a while after its label changes.
 */
import { LoaderCircle, type LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn, useHasJustChanged } from '#packages/ui/index.ts'
import { DOCK_CONTROL_HEIGHT_CLASS, DOCK_CONTROL_RADIUS_CLASS } from '../../dock-state/dock-layout.ts'
import { ControlTooltip } from './control-tooltip.tsx'
import { RecordingMark, type RecordingMarkState } from './recording-mark.tsx'

/** These are pressed all day, and a tooltip would only be in the way. */
const RECORDING_CONTROL_TOOLTIP_DELAY_MS = 3000
const SECONDARY_CONTROL_TOOLTIP_DELAY_MS = 300

/**
 * The outermost segments take the capsule's own corners, so that the hover colour and the focus
 * ring follow its curve.
 */
const SEGMENT = cn(
  'flex min-w-12 items-center justify-center gap-2 text-button font-medium whitespace-nowrap transition-colors',
  'outline-none focus-visible:inset-ring focus-visible:inset-ring-(--border-focus) first:rounded-l-[inherit] last:rounded-r-[inherit]'
)
/**
 * Both kinds of disabling count, since the primary button uses the attribute and the secondary one
 * only aria-disabled.
 */
const PRESSABLE = 'not-disabled:not-aria-disabled:hover:bg-toggle-hover'

export interface CompactControlAction {
  label: string
  icon: LucideIcon
  onClick?: () => void
  disabled?: boolean
  /** As a tooltip it comes before all others. */
  disabledReason?: string
  /** A spinner takes the icon's place. */
  loading?: boolean
  showLabel?: boolean
  /** For the primary action. */
  filled?: boolean
  /**
   * For the primary action: it is left out while the panel is closed.
   */
  expandedOnly?: boolean
  /** For the secondary control. */
  tooltip?: string
  /**
   * For the secondary control: it becomes a status, for which onClick and disabled are not read.
   */
  statusOnly?: boolean
  /**
   * For a status. It fills the tooltip, even before disabledReason, and the tooltip's text or the
   * label then names it for screen readers.
   */
  preview?: ReactNode
}

interface UnifiedCompactControlsProps {
  markState: RecordingMarkState
  action?: CompactControlAction
  secondaryAction?: CompactControlAction
  showTranscriptLabel?: boolean
  expanded?: boolean
  /**
   * Called for a press while the panel is open as well, so the caller has to toggle.
   */
  onExpand: () => void
}

/** The widget's capsule: the mark that opens its panel, then the controls. Under the open panel it becomes the panel's foot. */
export function UnifiedCompactControls({
  markState,
  action,
  secondaryAction,
  showTranscriptLabel = false,
  expanded = false,
  onExpand
}: UnifiedCompactControlsProps) {
  const { name, tooltip } = expandTexts(expanded, showTranscriptLabel)
  return (
    <div
      data-leaves-keyboard
      className={cn(
        'flex w-max border',
        DOCK_CONTROL_HEIGHT_CLASS,
        DOCK_CONTROL_RADIUS_CLASS,
        expanded ? 'border-transparent *:rounded-[inherit]' : 'divide-x divide-(--border-light) bg-primary shadow-xs'
      )}
    >
      <ControlTooltip content={tooltip} delayMs={RECORDING_CONTROL_TOOLTIP_DELAY_MS}>
        <button
          type="button"
          aria-label={name}
          aria-expanded={expanded}
          onClick={onExpand}
          className={cn(SEGMENT, PRESSABLE, secondaryAction?.statusOnly && 'border-r-0 px-4')}
        >
          <RecordingMark state={markState} />
        </button>
      </ControlTooltip>
      {secondaryAction && (secondaryAction.statusOnly ? <StatusControl {...secondaryAction} /> : <SecondaryControl {...secondaryAction} />)}
      {action && (expanded || !action.expandedOnly) && <PrimaryControl {...action} />}
    </div>
  )
}

/**
 * The open panel goes first, so showTranscriptLabel changes nothing until it is closed.
 */
function expandTexts(expanded: boolean, showTranscriptLabel: boolean) {
  if (expanded) return { name: 'Minimize recording widget', tooltip: 'Minimize recording' }
  if (showTranscriptLabel) return { name: 'Open transcripts', tooltip: 'Open transcripts' }
  return { name: 'Expand recording widget', tooltip: 'Open recording' }
}

/**
 * For a time after its label changes the button takes no press, so that one meant for Stop doesn't
 * land on the Resume that has come in its place. The handler is withheld and aria-disabled set,
 * which leaves the focus on the button.
 */
function PrimaryControl(action: CompactControlAction) {
  const { label, disabled, disabledReason, showLabel, onClick } = action
  const hasJustChanged = useHasJustChanged('dock', label)
  return (
    <ControlTooltip content={disabledReason ?? label} delayMs={RECORDING_CONTROL_TOOLTIP_DELAY_MS}>
      <button
        type="button"
        aria-label={label}
        disabled={disabled}
        aria-disabled={hasJustChanged}
        onClick={hasJustChanged ? undefined : onClick}
        className={cn(SEGMENT, PRESSABLE, 'disabled:cursor-not-allowed disabled:opacity-50', showLabel && 'pr-5 pl-4')}
      >
        <ActionFace {...action} />
      </button>
    </ControlTooltip>
  )
}

/** It keeps the focus while it is disabled, so that its tooltip can say why. */
function SecondaryControl(action: CompactControlAction) {
  // An aria-disabled button still gets clicks, so the handler has to be withheld as well.
  const { label, disabled, disabledReason, tooltip, showLabel, onClick } = action
  return (
    <ControlTooltip content={disabledReason ?? tooltip ?? label} delayMs={SECONDARY_CONTROL_TOOLTIP_DELAY_MS} opensOnFocus>
      <button
        type="button"
        aria-label={label}
        aria-disabled={disabled}
        onClick={disabled ? undefined : onClick}
        className={cn(SEGMENT, PRESSABLE, 'aria-disabled:cursor-not-allowed aria-disabled:opacity-50', showLabel && 'px-4')}
      >
        <ActionFace {...action} />
      </button>
    </ControlTooltip>
  )
}

/**
 * Not to be pressed, but in the tab order, so that the keyboard too can open its tooltip.
 */
function StatusControl(action: CompactControlAction) {
  const { label, disabledReason, tooltip, preview } = action
  const content = preview
    ? { content: preview, 'aria-label': tooltip ?? label, className: 'w-80 max-w-none rounded-xl bg-neutral-900 p-1.5' }
    : { content: disabledReason ?? tooltip ?? label }
  return (
    <ControlTooltip {...content} delayMs={SECONDARY_CONTROL_TOOLTIP_DELAY_MS} opensOnFocus>
      <span role="status" tabIndex={0} aria-label={label} className={cn(SEGMENT, 'justify-start gap-4 pr-4 text-(--badge-green-dot)')}>
        <span className="h-4 w-px bg-(--border-default)" />
        <ActionFace {...action} />
      </span>
    </ControlTooltip>
  )
}

/**
 * Icon and spinner are hidden from screen readers, since the control around them bears the label.
 */
function ActionFace({ icon: Icon, loading, filled, showLabel, label }: CompactControlAction) {
  return (
    <>
      {loading ? (
        <LoaderCircle aria-hidden className="size-3.5 animate-spin" />
      ) : (
        <Icon aria-hidden className={cn('size-3.5', filled && 'fill-current')} />
      )}
      {showLabel && label}
    </>
  )
}

/*
 * Lays out a label and its value as a grid row that can be clicked as a whole. FieldListItem first
 * settles the click handler and the classes, then returns either a skeleton or the real row. A
 * click bubbles up to the row, where shouldIgnoreRowClick filters out those that a control inside
 * has already handled. Overlay actions go two ways: through context to an editor in the value, and
 * to the strip drawn over the value's end.
 */
import { Info } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from '../cn.ts'
import type { IconView } from '../icon/icon-view.ts'
import { Skeleton } from '../skeleton/skeleton.tsx'
import { Tooltip, TooltipContent, TooltipTrigger } from '../tooltip/tooltip.tsx'
import { TruncateText } from '../truncate-text/truncate-text.tsx'
import { FieldOverlayCollapsed, FieldOverlayContext } from './field-overlay.tsx'

/**
 * Menu items are listed because React passes clicks from a portal on to the React parent, so a
 * menu opened in the value would otherwise click the row. Other elements can opt out with the data
 * attribute.
 */
const OWN_CLICKS = 'button, a, input, textarea, select, [role="button"], [role="menuitem"], [data-field-row-click-ignore]'

/** An editor inside the value says by these attributes what it is doing. */
const VALUE_AREA = cn(
  'group/value relative flex min-h-(--field-height) min-w-0 items-center overflow-hidden rounded-md px-2 ring ring-transparent ring-inset',
  'has-[:focus,[data-field-editing],[data-suggestion-editing]]:ring-input-border-default',
  'has-data-field-error:ring-input-border-error! has-data-field-expanded:overflow-visible'
)
/**
 * Switches the hover colour off while the value is focused, edited or has something expanded.
 */
const VALUE_HOVER = 'not-has-[:focus,[data-field-editing],[data-suggestion-editing],[aria-expanded=true]]:hover:bg-toggle-hover'

export interface FieldListItemProps {
  label?: ReactNode
  children?: ReactNode
  icon?: IconView
  direction?: 'row' | 'col'
  density?: 'default' | 'compact'
  disabled?: boolean
  isLoading?: boolean
  onRowClick?: () => void
  /** Shows in the tooltip of a symbol after the label. */
  labelDescription?: string
  /**
   * Draws the red ring only. The message below comes from errorText, and either works without the
   * other.
   */
  error?: boolean
  errorText?: ReactNode
  overlayActions?: ReactNode
  overlayIdleContent?: ReactNode
  className?: string
  labelClassName?: string
  valueClassName?: string
}

/** One labelled value. */
export function FieldListItem(props: FieldListItemProps) {
  const { direction = 'row', density = 'default', disabled = false, errorText, overlayActions, overlayIdleContent, children } = props
  // Dropping the handler here covers everything at once: no pointer cursor, no click on the row
  // and no button in the label.
  const onRowClick = disabled ? undefined : props.onRowClick
  // Either kind of content is enough. It also keeps the hover colour on a disabled row, whose
  // actions can still be shown.
  const hasOverlay = Boolean(overlayActions || overlayIdleContent)
  // The height variable is inherited by label and value, which use it as their minimum. In compact
  // rows it equals the fixed height, 1.75rem, and whatever is taller is cut off.
  const row = cn(
    'group/row grid items-start gap-x-2 text-sm has-data-field-error:pb-5 has-data-field-expanded:z-10',
    direction === 'row' ? 'grid-cols-2' : 'grid-cols-1',
    density === 'compact' ? 'h-7 overflow-hidden [--field-height:1.75rem]' : 'px-2 py-0.5 [--field-height:2.25rem]',
    props.className
  )
  const labelCell = cn('flex min-h-(--field-height) min-w-0 items-center gap-1.5 text-secondary', props.labelClassName)

  // The children are not rendered while loading, so an editor among them loses its local state
  // when loading starts again.
  if (props.isLoading) {
    return (
      <div className={row}>
        <div className={labelCell}>
          {props.icon && <Skeleton className="size-4" />}
          <Skeleton className="h-4 w-24" />
        </div>
        <Skeleton className="h-8 w-full self-center" />
      </div>
    )
  }
  // The error text's column is counted from the grid's last line: of two columns that is the
  // second, of one the first. So it stands under the value in both directions.
  return (
    <div className={cn(row, onRowClick && 'cursor-pointer')} onClick={({ target }) => shouldIgnoreRowClick(target) || onRowClick?.()}>
      <div className={labelCell}>
        <FieldLabel {...props} onRowClick={onRowClick} />
      </div>
      <div
        className={cn(
          VALUE_AREA,
          (!disabled || hasOverlay) && VALUE_HOVER,
          props.error && 'ring-input-border-error!',
          props.valueClassName
        )}
      >
        {hasOverlay ? <FieldOverlayContext value={overlayActions}>{children}</FieldOverlayContext> : children}
        {hasOverlay && <FieldOverlayCollapsed actions={overlayActions} idleContent={overlayIdleContent} disabled={disabled} />}
      </div>
      {errorText && <p className="-col-start-2 px-2 pt-1 text-x-small text-error">{errorText}</p>}
    </div>
  )
}

function FieldLabel({ label, icon: Icon, labelDescription, onRowClick }: FieldListItemProps) {
  // False for a label that is not a string; such a label is rendered as it is and gets no button.
  const text = typeof label === 'string' && <TruncateText text={label} tooltipSide="top" tooltipAlign="start" />
  // The button makes the row's action reachable by keyboard, which a click handler on a div is
  // not. The description's symbol takes focus as well, so that its tooltip opens without a
  // pointer.
  return (
    <>
      {Icon && <Icon aria-hidden className="size-4 shrink-0" />}
      {text && onRowClick ? (
        <button type="button" className="min-w-0 cursor-pointer text-left" onClick={() => onRowClick()}>
          {text}
        </button>
      ) : (
        text || label
      )}
      {labelDescription && (
        <Tooltip delayDuration={0}>
          <TooltipTrigger asChild>
            <span role="img" aria-label={labelDescription} tabIndex={0} data-field-row-click-ignore className="shrink-0">
              <Info aria-hidden className="size-3.5" />
            </span>
          </TooltipTrigger>
          <TooltipContent className="max-w-75">{labelDescription}</TooltipContent>
        </Tooltip>
      )}
    </>
  )
}

/**
 * Tests for Element rather than HTMLElement because the target may be part of an SVG icon. closest
 * also looks above the row, so a row placed inside a link or button ignores its clicks.
 */
function shouldIgnoreRowClick(target: EventTarget): boolean {
  return target instanceof Element && target.closest(OWN_CLICKS) !== null
}

/*
 * Builds an icon-only button and, if asked, wraps it in a popover or a tooltip. `IconButton` first
 * makes the button's face, then picks the wrapper: popover content comes before a tooltip, and
 * with neither the face is returned bare. The wrappers' triggers use `asChild`, so they draw no
 * button of their own but merge their handlers and attributes into the face's props. The hover
 * popover keeps its own open state, which pointer, keyboard and the popover itself all change.
 */
import { cva, type VariantProps } from 'class-variance-authority'
import { LoaderCircle } from 'lucide-react'
import { useRef, useState, type ComponentProps, type KeyboardEvent, type ReactNode } from 'react'
import { cn } from '../cn.ts'
import type { IconView } from '../icon/icon-view.ts'
import { Popover, PopoverContent, PopoverTrigger } from '../popover/popover.tsx'
import { Tooltip, TooltipContent, TooltipTrigger } from '../tooltip/tooltip.tsx'
import { ButtonCount, hasCount } from './button-count.tsx'

/**
 * `relative` anchors the count, which is placed absolutely over the corner. Hover colours apply
 * only while the button is enabled, because a disabled one still takes the pointer in order to
 * show its cursor.
 */
const iconButtonVariants = cva(
  [
    'relative inline-flex shrink-0 items-center justify-center border border-transparent transition-colors',
    'outline-none focus-visible:border-focus disabled:cursor-not-allowed disabled:opacity-50'
  ],
  {
    variants: {
      variant: {
        primary:
          'bg-button-default-default text-inverse shadow-xs enabled:hover:bg-button-default-default/90 focus-visible:inset-ring focus-visible:inset-ring-(--text-inverse)',
        secondary: 'border-input-border-default bg-primary shadow-xs enabled:hover:bg-toggle-hover enabled:hover:text-primary',
        ghost: 'enabled:hover:bg-toggle-hover enabled:hover:text-primary',
        destructive:
          'bg-(--text-error) text-inverse shadow-xs enabled:hover:bg-(--text-error)/90 focus-visible:inset-ring focus-visible:inset-ring-(--text-inverse)'
      },
      size: {
        lg: 'size-9 rounded-md',
        md: 'size-8 rounded-md',
        sm: 'size-6 rounded-md',
        xs: 'size-5 rounded-sm'
      }
    },
    defaultVariants: { variant: 'primary', size: 'lg' }
  }
)

export interface IconButtonProps extends Omit<ComponentProps<'button'>, 'children' | 'type'>, VariantProps<typeof iconButtonVariants> {
  icon: IconView
  /** Says what the button does: as a tooltip, and as its name unless an `aria-label` gives another. */
  tooltip?: string
  /** Opens in a popover in place of the tooltip. */
  popoverContent?: ReactNode
  /**
   * `hover` also opens by Enter and Space, so the content is not out of reach without a pointer.
   */
  popoverTrigger?: 'click' | 'hover'
  /**
   * Disables the button and puts a spinner in place of the icon, so its size stays the same.
   */
  isLoading?: boolean
  count?: number
  'data-testid'?: string
}

/** A square button that is only an icon. */
export function IconButton({ popoverContent, popoverTrigger = 'click', tooltip, ...props }: IconButtonProps) {
  // The tooltip text names the button even when a popover takes the tooltip's place. `??` falls
  // back only on a missing label, not on an empty one.
  const button = <IconButtonFace {...props} aria-label={props['aria-label'] ?? tooltip} />
  // Stays on the button itself, while the wrapper's content gets a suffix: `filter` gives
  // `filter-popover` or `filter-tooltip`. Without an id neither gets one.
  const testId = props['data-testid']
  // Compares with `undefined` alone, so `null` as content still chooses the popover.
  if (popoverContent !== undefined) {
    const PopoverButton = popoverTrigger === 'hover' ? HoverPopover : ClickPopover
    return (
      <PopoverButton button={button} testId={testId && `${testId}-popover`}>
        {popoverContent}
      </PopoverButton>
    )
  }
  if (!tooltip) return button
  return (
    <Tooltip delayDuration={0}>
      <TooltipTrigger asChild>{button}</TooltipTrigger>
      <TooltipContent data-testid={testId && `${testId}-tooltip`}>
        <p>{tooltip}</p>
      </TooltipContent>
    </Tooltip>
  )
}

function IconButtonFace({
  icon: Icon,
  variant,
  size,
  isLoading = false,
  count,
  disabled = false,
  className,
  ...props
}: Omit<IconButtonProps, 'tooltip' | 'popoverContent' | 'popoverTrigger'>) {
  // Has to agree with the default size of the variants: a missing `size` means `lg` there and the
  // larger icon here.
  const iconSize = size === 'sm' || size === 'xs' ? 'size-3' : 'size-4'
  // The props are spread because the triggers' handlers and attributes such as `aria-expanded`
  // arrive in them. They come first so that none of them can undo the type, the disabled state or
  // the classes.
  return (
    <button
      {...props}
      type="button"
      disabled={disabled || isLoading}
      aria-busy={isLoading || undefined}
      className={cn(iconButtonVariants({ variant, size }), hasCount(count) && 'overflow-visible', className)}
    >
      {isLoading ? <LoaderCircle aria-hidden className={cn(iconSize, 'animate-spin')} /> : <Icon aria-hidden className={iconSize} />}
      <ButtonCount count={count} />
    </button>
  )
}

interface PopoverButtonProps {
  button: ReactNode
  testId: string | undefined
  children: ReactNode
}

/**
 * Keeps no state: the popover opens and closes itself on the trigger's click.
 */
function ClickPopover({ button, testId, children }: PopoverButtonProps) {
  return (
    <Popover>
      <PopoverTrigger asChild aria-haspopup="true">
        {button}
      </PopoverTrigger>
      <PopoverContent data-testid={testId}>{children}</PopoverContent>
    </Popover>
  )
}

/**
 * The first match in document order gets the focus when the popover opens by key; if nothing
 * matches, the focus stays on the button.
 */
const FOCUSABLE = 'button, a[href], input, select, textarea, [tabindex]:not([tabindex="-1"])'

function HoverPopover({ button, testId, children }: PopoverButtonProps) {
  const [isOpen, setIsOpen] = useState(false)
  const content = useRef<HTMLDivElement>(null)
  // Goes on both the button and the content. Moving from one to the other sets false and then
  // true, so the popover stays; without it on the content, the popover would close on the way in.
  const hover = { onPointerEnter: () => setIsOpen(true), onPointerLeave: () => setIsOpen(false) }

  const toggleByKey = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' && event.key !== ' ') return
    event.preventDefault()
    // `isOpen` keeps this render's value after the setter, so the check below asks whether the
    // popover was closed before the key. From false it opens and the focus moves in; from true it
    // only closes.
    setIsOpen(!isOpen)
    // The content is there only after the next render.
    if (!isOpen) setTimeout(() => content.current?.querySelector<HTMLElement>(FOCUSABLE)?.focus())
  }

  // `onOpenChange` brings the popover's own closing, by Escape for one, into the same state. Its
  // automatic focus is cancelled, since merely hovering must not take the focus away from where
  // the user types.
  return (
    <Popover open={isOpen} onOpenChange={setIsOpen}>
      <PopoverTrigger
        asChild
        aria-haspopup="true"
        {...hover}
        onKeyDown={toggleByKey}
        // The pointer that clicks is over the button, so the popover is open and should stay.
        onClick={(event) => event.preventDefault()}
      >
        {button}
      </PopoverTrigger>
      <PopoverContent
        ref={content}
        data-testid={testId}
        {...hover}
        onOpenAutoFocus={(event) => event.preventDefault()}
        // An invisible rim bridges the gap, so that the pointer can cross from the button to the content.
        className="before:absolute before:-inset-1.5 before:-z-1"
      >
        {children}
      </PopoverContent>
    </Popover>
  )
}

import { useImperativeHandle, useRef, useState, type ComponentProps, type ElementType, type ReactNode, type Ref } from 'react'
import { cn } from '../cn.ts'
import { Tooltip, TooltipContent, TooltipProvider, TooltipTrigger } from '../tooltip/tooltip.tsx'
import { isOverflowing } from './is-overflowing.ts'

type TooltipPlace = ComponentProps<typeof TooltipContent>

export interface TruncateTextProps extends Omit<ComponentProps<'div'>, 'children' | 'ref'> {
  ref?: Ref<HTMLElement>
  text: ReactNode
  as?: ElementType
  maxWidth?: number | string
  singleLine?: boolean
  /** Whether a text that is cut shows in full on hover. */
  showTooltip?: boolean
  /** Shows on hover in place of the text, whether that is cut or not. */
  tooltipContent?: ReactNode
  tooltipSide?: TooltipPlace['side']
  tooltipAlign?: TooltipPlace['align']
  tooltipMaxWidth?: number | string
}

/** A text that is cut to its box and shows in full on hover, if it is cut at all. */
export function TruncateText({
  ref,
  text,
  as: Element = 'div',
  maxWidth = '100%',
  singleLine = true,
  showTooltip = true,
  tooltipContent,
  tooltipSide,
  tooltipAlign,
  tooltipMaxWidth = 300,
  className,
  style,
  ...props
}: TruncateTextProps) {
  const element = useRef<HTMLElement>(null)
  useImperativeHandle<HTMLElement | null, HTMLElement | null>(ref, () => element.current)
  const [isOpen, setIsOpen] = useState(false)

  const shown = (
    <Element
      ref={element}
      data-testid="truncate-text-root"
      className={cn(Element === 'span' && 'inline-block align-bottom', singleLine && 'truncate', className)}
      style={{ maxWidth, ...style }}
      {...props}
    >
      {text}
    </Element>
  )
  if (!showTooltip && !tooltipContent) return shown

  const change = (wantsOpen: boolean) =>
    setIsOpen(wantsOpen && (Boolean(tooltipContent) || (element.current !== null && isOverflowing(element.current))))
  return (
    <TooltipProvider delayDuration={200}>
      <Tooltip open={isOpen} onOpenChange={change}>
        <TooltipTrigger asChild>{shown}</TooltipTrigger>
        <TooltipContent side={tooltipSide} align={tooltipAlign} style={{ maxWidth: tooltipMaxWidth }}>
          {tooltipContent ?? (
            <div className="max-h-50 overflow-y-auto">
              <p className="wrap-break-word">{text}</p>
            </div>
          )}
        </TooltipContent>
      </Tooltip>
    </TooltipProvider>
  )
}

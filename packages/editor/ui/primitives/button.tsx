/*
 * Draws the editor's button, alone or with a tooltip that can also list its shortcut keys. Both
 * ways get the same merged props, so the class, the type and the caller's handlers are the same
 * with and without a tooltip.
 */
import { Fragment, type ComponentProps, type ReactNode } from 'react'
import { joinClassNames } from '../join-class-names.ts'
import { shortcutKeyLabels } from '../keyboard/shortcut-labels.ts'
import type { Orientation } from './styled-div.tsx'
import { Tooltip, TooltipContent, TooltipTrigger } from './tooltip.tsx'

const TOOLTIP_DELAY_MS = 200

export interface ButtonProps extends ComponentProps<'button'> {
  tooltip?: ReactNode
  showTooltip?: boolean
  /** Shown in the tooltip. */
  shortcutKeys?: string
}

/** The button of the editor's menus and toolbars. Data attributes choose its look: see `styles/button.css`. */
export function Button({ className, tooltip, showTooltip = true, shortcutKeys, type = 'button', ...rest }: ButtonProps) {
  // `type` falls back to `button`, because a button without one submits the form around it.
  const props = { className: joinClassNames('editor-button', className), type, ...rest }
  // An empty tooltip text counts as none, and then the shortcut keys are not shown either.
  if (!tooltip || !showTooltip) return <button {...props} />

  return (
    <Tooltip delay={TOOLTIP_DELAY_MS}>
      <TooltipTrigger {...props} />
      <TooltipContent>
        {tooltip}
        <TooltipShortcutKeys shortcuts={shortcutKeyLabels({ shortcutKeys })} />
      </TooltipContent>
    </Tooltip>
  )
}

/**
 * The labels `Ctrl` and `B` are drawn as Ctrl + B: a plus goes before every key but the first.
 */
function TooltipShortcutKeys({ shortcuts }: { shortcuts: string[] }) {
  if (shortcuts.length === 0) return null
  return (
    <div>
      {shortcuts.map((key, index) => (
        <Fragment key={key}>
          {index > 0 && <kbd>+</kbd>}
          <kbd>{key}</kbd>
        </Fragment>
      ))}
    </div>
  )
}

export function ButtonGroup({ orientation = 'vertical', className, ...props }: ComponentProps<'div'> & { orientation?: Orientation }) {
  return <div className={joinClassNames('editor-button-group', className)} data-orientation={orientation} role="group" {...props} />
}

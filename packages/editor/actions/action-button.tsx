import { ShortcutBadge } from '../ui/primitives/badge.tsx'
import { Button, type ButtonProps } from '../ui/primitives/button.tsx'
import { useActionUnit, type ActionDefinition, type ActionOptions } from './action-unit.ts'

/** What every action's button takes. Children stand in place of its icon, text and badge. */
export interface ActionButtonProps extends ActionOptions, ButtonProps {
  text?: string
  showShortcut?: boolean
}

/** The button of an action. A caller's `onClick` comes first, and stops the action by preventing the default. */
export function ActionButton({
  action,
  onDone,
  editor,
  hideWhenUnavailable,
  text,
  showShortcut = false,
  onClick,
  children,
  ...props
}: ActionButtonProps & { action: ActionDefinition<boolean | Promise<boolean>>; onDone?: () => void }) {
  const { isVisible, isAvailable, isActive, handleAction, label, tooltip, shortcutKeys, Icon } = useActionUnit(action, {
    editor,
    hideWhenUnavailable,
    onDone
  })
  if (!isVisible) return null
  const isDisabled = !isAvailable && !action.isNeverDisabled

  return (
    <Button
      data-style="ghost"
      data-active-state={isActive === undefined ? undefined : isActive ? 'on' : 'off'}
      aria-pressed={isActive}
      role="button"
      tabIndex={-1}
      disabled={isDisabled}
      data-disabled={isDisabled}
      aria-label={label}
      tooltip={tooltip}
      onClick={(event) => {
        onClick?.(event)
        if (!event.defaultPrevented) void handleAction()
      }}
      {...props}
    >
      {children ?? (
        <>
          <Icon className="editor-button-icon" />
          {text && <span className="editor-button-text">{text}</span>}
          {showShortcut && shortcutKeys && <ShortcutBadge shortcutKeys={shortcutKeys} />}
        </>
      )}
    </Button>
  )
}

import type { KeyboardEvent, KeyboardEventHandler, MouseEventHandler } from 'react'

interface ButtonRoleOptions<E extends HTMLElement> {
  onClick?: MouseEventHandler<E>
  /** Gets the keys that do not press the button. */
  onKeyDown?: KeyboardEventHandler<E>
  disabled?: boolean
}

/** Makes an element that cannot be a real button one for pointer, keyboard and screen reader. Without `onClick` it stays as it is. */
export function buttonRole<E extends HTMLElement>({ onClick, onKeyDown, disabled = false }: ButtonRoleOptions<E>) {
  if (!onClick) return { onKeyDown }
  return {
    role: 'button',
    tabIndex: disabled ? undefined : 0,
    'aria-disabled': disabled || undefined,
    onClick: disabled ? undefined : onClick,
    onKeyDown: (event: KeyboardEvent<E>) => {
      if (disabled || (event.key !== 'Enter' && event.key !== ' ')) return onKeyDown?.(event)
      event.preventDefault()
      event.stopPropagation()
      event.currentTarget.click()
    }
  }
}

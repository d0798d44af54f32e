/*
 * Draws a notice's main button, whose click sends the action's id together with the notice's id.
 * Other props are spread after the button's own, so a caller's `onClick` or `className` replaces
 * the one set here instead of adding to it.
 */
import type { ComponentProps } from 'react'
import { Button, KiroaLogo } from '#packages/ui/index.ts'

interface NotificationActionButtonProps extends ComponentProps<'button'> {
  notificationId: string
  action: { id: string; label?: string }
  secondLine?: string
}

export function NotificationActionButton({ notificationId, action, secondLine, ...props }: NotificationActionButtonProps) {
  return (
    <Button
      variant="outline"
      className="h-10 shrink-0 rounded-container px-3 py-0 text-small [&_svg]:size-5"
      onClick={() => window.notificationAPI?.sendAction(notificationId, action.id)}
      {...props}
    >
      <KiroaLogo aria-hidden viewBox="20 20 56 56" />
      <span className="flex flex-col text-left leading-4">
        {action.label}
        {secondLine && <span className="text-x-small font-normal text-secondary"> {secondLine}</span>}
      </span>
    </Button>
  )
}

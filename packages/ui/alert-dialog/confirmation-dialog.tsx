import type { ComponentProps, ReactNode } from 'react'
import { Button } from '../button/button.tsx'
import {
  AlertDialog,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle
} from './alert-dialog.tsx'

interface ConfirmationDialogProps {
  open: boolean
  title: string
  description: ReactNode
  /** Stands between the description and the buttons. */
  children?: ReactNode
  cancelLabel: string
  confirmLabel: string
  /** Takes the place of `confirmLabel` while the action runs. */
  runningLabel?: string
  isRunning?: boolean
  canConfirm?: boolean
  variant?: ComponentProps<typeof Button>['variant']
  testId?: string
  onConfirm: () => void
  onCancel: () => void
}

/** Asks before an action and stays while it runs; its owner closes it. In a low window the texts scroll and the buttons stay. */
export function ConfirmationDialog({
  open,
  children,
  isRunning = false,
  canConfirm = true,
  variant,
  testId,
  onConfirm,
  onCancel,
  ...texts
}: ConfirmationDialogProps) {
  return (
    <AlertDialog open={open} onOpenChange={() => isRunning || onCancel()}>
      <AlertDialogContent data-testid={testId} className="flex max-h-[calc(100%-2rem)] max-w-md flex-col">
        <AlertDialogHeader className="min-h-0 overflow-y-auto">
          <AlertDialogTitle className="wrap-anywhere">{texts.title}</AlertDialogTitle>
          <AlertDialogDescription asChild className="wrap-anywhere">
            <div>{texts.description}</div>
          </AlertDialogDescription>
        </AlertDialogHeader>
        {children}
        <AlertDialogFooter>
          <AlertDialogCancel disabled={isRunning}>{texts.cancelLabel}</AlertDialogCancel>
          <Button variant={variant} isLoading={isRunning} disabled={!canConfirm} onClick={() => open && onConfirm()}>
            {(isRunning && texts.runningLabel) || texts.confirmLabel}
          </Button>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  )
}

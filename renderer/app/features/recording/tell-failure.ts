import { translate } from '#packages/i18n/index.ts'
import { toast, type ToastOptions } from '#packages/ui/index.ts'

/** Tells the user what failed, and why if the error says so. */
export function tellFailure(title: string, error?: unknown, fallback?: string, action?: ToastOptions['action']): void {
  const message = error instanceof Error ? error.message : ''
  const description = message || fallback || translate('desktop:recording.tryAgain', 'Something went wrong. Please try again.')
  toast({ variant: 'destructive', title, description, action })
}

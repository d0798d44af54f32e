import { translate } from '#packages/i18n/index.ts'
import { toast, type ToastOptions } from '#packages/ui/index.ts'
import { failureText } from '../../base/error-reporting/failure-text.ts'

/** Tells the user what failed, and why if the error says so. */
export function tellFailure(title: string, error?: unknown, fallback?: string, options?: Pick<ToastOptions, 'id' | 'action'>): void {
  const description = failureText(error, fallback || translate('desktop:recording.tryAgain', 'Something went wrong. Please try again.'))
  toast({ variant: 'destructive', title, description, ...options })
}

/*
 * Logs a failed sign-out and tells the user in a toast; it does not rethrow, so it can end a
 * promise chain as its catch handler.
 */
import { translate } from '#packages/i18n/index.ts'
import { toast } from '#packages/ui/index.ts'

/** Otherwise the user would walk away signed in. */
export function tellFailedSignOut(error: unknown): void {
  console.error('Failed to log out:', error)
  toast({
    variant: 'destructive',
    title: translate('desktop:accountMenu.logOutFailed.title', 'Could not log out'),
    description: translate('desktop:accountMenu.logOutFailed.description', 'You are still signed in. Please try again.')
  })
}

import { translate } from '#packages/i18n/index.ts'
import { createToast, dismissToast } from '#packages/ui/index.ts'

const UNSENT_EDITS_TOAST_ID = 'kiroa-desktop-unsent-edits'

/** Says why the user is still signed in, and lets them choose to leave all the same. */
export function showUnsentEditsNotice(leave: () => void): void {
  createToast({
    id: UNSENT_EDITS_TOAST_ID,
    variant: 'warning',
    title: translate('desktop:signOut.unsentEdits.title', 'Your latest note edits are not saved yet'),
    description: translate('desktop:signOut.unsentEdits.description', 'You are still signed in. Try again when you are back online.'),
    duration: Infinity,
    action: { label: translate('desktop:signOut.unsentEdits.confirm', 'Log out anyway'), onClick: leave }
  })
}

export function dismissUnsentEditsNotice(): void {
  dismissToast(UNSENT_EDITS_TOAST_ID)
}

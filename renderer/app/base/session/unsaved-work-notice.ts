import { translate } from '#packages/i18n/index.ts'
import { createToast, dismissToast } from '#packages/ui/index.ts'

const UNSAVED_WORK_TOAST_ID = 'kiroa-desktop-unsaved-work'

/** Says why the user is still signed in, in these sentences, and lets them choose to leave all the same. */
export function showUnsavedWorkNotice(reasons: readonly string[], leave: () => void): void {
  const advice = translate('desktop:signOut.unsavedWork.description', 'Try again when you are back online.')
  createToast({
    id: UNSAVED_WORK_TOAST_ID,
    variant: 'warning',
    title: translate('desktop:signOut.unsavedWork.title', 'You are still signed in'),
    description: [...reasons, advice].join(' '),
    duration: Infinity,
    action: { label: translate('desktop:signOut.unsavedWork.confirm', 'Log out anyway'), onClick: leave }
  })
}

export function dismissUnsavedWorkNotice(): void {
  dismissToast(UNSAVED_WORK_TOAST_ID)
}

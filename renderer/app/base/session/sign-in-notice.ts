import { useEffect } from 'react'
import { create } from 'zustand'
import { translate } from '#packages/i18n/index.ts'

/** What the sign-in page tells whoever finds themselves there. It may be known before that page shows. */
export const useSignInNotice = create<{ text?: string | undefined }>()(() => ({}))

/** Takes the place of an earlier notice; without a text there is none. */
export function showSignInNotice(text?: string): void {
  useSignInNotice.setState({ text })
}

/**
 * Tells of a session that has expired, and of a sign-in that failed after the browser had handed it back. Whoever is signed in is
 * told nothing of earlier trouble, also not later.
 */
export function useSignInTroubleNotice(isAuthenticated: boolean): void {
  useEffect(() => {
    const { auth } = window.desktopBridge
    if (isAuthenticated) {
      showSignInNotice()
      return auth.onSessionExpired(({ message }) => showSignInNotice(message))
    }
    return auth.onAuthError(({ error }) => showSignInNotice(`${translate('desktop:signIn.failed', 'We could not sign you in.')}\n${error}`))
  }, [isAuthenticated])
}

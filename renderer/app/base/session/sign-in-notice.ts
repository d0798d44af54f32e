import { useEffect } from 'react'
import { create } from 'zustand'
import { translate } from '#packages/i18n/index.ts'

/** What the sign-in page tells whoever finds themselves there. It may be known before that page shows. */
export const useSignInNotice = create<{ text?: string | undefined }>()(() => ({}))

/** Takes the place of an earlier notice; without a text there is none. */
export function showSignInNotice(text?: string): void {
  useSignInNotice.setState({ text })
}

/** Tells of a sign-in that failed after the browser had handed it back. Whoever is signed in is told nothing, also not later. */
export function useFailedSignInNotice(isAuthenticated: boolean): void {
  useEffect(() => {
    if (isAuthenticated) return showSignInNotice()
    return window.desktopBridge.auth.onAuthError(({ error }) =>
      showSignInNotice(`${translate('desktop:signIn.failed', 'We could not sign you in.')}\n${error}`)
    )
  }, [isAuthenticated])
}

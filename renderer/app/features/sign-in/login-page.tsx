import { useEffect, useRef, useState } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { lockDarkTheme } from '#packages/ui/index.ts'
import { showSignInNotice, useSignInNotice } from '../../base/session/sign-in-notice.ts'
import { SignInScreen } from './screen/sign-in-screen.tsx'

/** Signs in through the user's browser. It ends when the browser was asked to open; the rest comes as an event. */
export function LoginPage() {
  const [isSigningIn, setIsSigningIn] = useState(false)
  const { text: notice } = useSignInNotice()
  const isOpening = useRef(false)

  useEffect(() => lockDarkTheme(), [])

  const signIn = async () => {
    if (isOpening.current) return
    isOpening.current = true
    setIsSigningIn(true)
    showSignInNotice()
    try {
      await window.desktopBridge.auth.login()
    } catch {
      showSignInNotice(translate('desktop:signIn.openFailed', 'We could not open sign in. Please try again.'))
    }
    isOpening.current = false
    setIsSigningIn(false)
  }

  const openLink = async (url: string) => {
    showSignInNotice()
    const { success } = await window.desktopBridge.openExternal(url).catch(() => ({ success: false }))
    if (!success) showSignInNotice(translate('desktop:signIn.linkFailed', 'We could not open that link. Please try again.'))
  }

  return (
    <SignInScreen isSigningIn={isSigningIn} notice={notice} onSignIn={() => void signIn()} onOpenExternal={(url) => void openLink(url)} />
  )
}

import { useEffect, useRef, useState } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { lockDarkTheme } from '#packages/ui/index.ts'
import { showSignInNotice, useSignInNotice } from '../../base/session/sign-in-notice.ts'
import { SignInScreen } from './screen/sign-in-screen.tsx'

/** By then a browser that opens has taken the keyboard. */
const BROWSER_OPENS_MS = 10_000

/** Signs in through the user's browser. It ends when the browser was asked to open; the rest comes as an event. */
export function LoginPage() {
  const [isSigningIn, setIsSigningIn] = useState(false)
  const { text: notice } = useSignInNotice()
  const isOpening = useRef(false)
  const lookout = useRef<number>(undefined)

  useEffect(() => lockDarkTheme(), [])
  useEffect(() => () => clearTimeout(lookout.current), [])

  const signIn = async () => {
    if (isOpening.current) return
    isOpening.current = true
    setIsSigningIn(true)
    showSignInNotice()
    clearTimeout(lookout.current)
    try {
      await window.desktopBridge.auth.login()
      lookout.current = window.setTimeout(tellOfMissingBrowser, BROWSER_OPENS_MS)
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

/** Not every desktop says so when the browser that it starts refuses. Why a sign-in has failed meanwhile is not to be lost for that. */
function tellOfMissingBrowser(): void {
  if (!document.hasFocus() || useSignInNotice.getState().text) return
  showSignInNotice(
    translate(
      'desktop:signIn.noBrowser',
      "Look for your browser, also on other desktops. If none has opened, choose another default browser in your system's settings, and try again."
    )
  )
}

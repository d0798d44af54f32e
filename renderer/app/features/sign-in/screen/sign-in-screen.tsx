/*
 * Lays out the signed-out screen: promise, cards, sign-in button, messages and legal links. It
 * keeps no state and calls no bridge to sign in or open links; progress and notice come in as
 * props, and clicks go out through the two callbacks.
 */
import { useId } from 'react'
import { AnnouncedText, KiroaLogo, Spinner } from '#packages/ui/index.ts'
import { FeatureCards } from './feature-cards.tsx'
import { FooterMosaic } from './footer-mosaic.tsx'
import { LINKS } from './links.ts'
import { onThisMachine } from './on-this-machine.ts'
import './sign-in-screen.css'

interface SignInScreenProps {
  /** The browser is being asked to open. */
  isSigningIn: boolean
  /** What the user should know first: why they were signed out, or why a sign-in failed. */
  notice?: string | undefined
  /**
   * Not called while isSigningIn is true, because the button is disabled then.
   */
  onSignIn: () => void
  /**
   * Gets one of the full addresses in LINKS.
   */
  onOpenExternal: (url: string) => void
}

/** What a signed-out user sees. It has its own colours and type, whatever the app's theme. */
export function SignInScreen({ isSigningIn, notice, onSignIn, onOpenExternal }: SignInScreenProps) {
  // Ties the main region to its heading, with an id that cannot clash with another on the page.
  const titleId = useId()
  // A button and not an anchor, so that the window itself does not navigate and the owner decides
  // how the address is opened.
  const link = (text: string, address: string) => (
    <button type="button" className="sign-in-link" onClick={() => onOpenExternal(address)}>
      {text}
    </button>
  )
  // The status paragraph stays in place while empty, because screen readers announce a change in a
  // live region more reliably than a region that has just appeared. The notice is an alert, and
  // exists only while there is a text.
  return (
    <div className="sign-in">
      <div className="sign-in-drag" />
      <main aria-labelledby={titleId}>
        <KiroaLogo viewBox="22 24 202 48" width={117} height={28} />
        <h1 id={titleId}>
          <AnnouncedText>Every call captured.</AnnouncedText>{' '}
          <em>
            <AnnouncedText>Every next step ready.</AnnouncedText>
          </em>
        </h1>
        <p className="sign-in-promise">{onThisMachine('Kiroa records your conversations right from your Mac, with no bot in the call.')}</p>
        <FeatureCards />
        <button type="button" className="sign-in-button" disabled={isSigningIn} aria-busy={isSigningIn} onClick={onSignIn}>
          Sign in via browser {isSigningIn ? <Spinner aria-hidden /> : <span aria-hidden>↗</span>}
        </button>
        <p className="sr-only" role="status">
          {isSigningIn && 'OPENING YOUR BROWSER…'}
        </p>
        {notice && (
          <p className="sign-in-notice" role="alert">
            {notice}
          </p>
        )}
        <div className="sign-in-legal">
          <p>
            By continuing you agree to the {link('Terms', LINKS.terms)} and {link('Privacy Policy', LINKS.privacy)}.
          </p>
          <p>New here? {link('Book a demo', LINKS.demo)}</p>
        </div>
      </main>
      <FooterMosaic />
    </div>
  )
}

/*
 * Loads the user's record on mount and again when somebody else signs in, and publishes it as
 * session, loading and error. A failed load falls back on the stored record if a recording allows
 * it, else it signs out and navigates to the sign-in page. Loads and sign-outs may overlap, so
 * after waiting they check the shared load number and stop when a newer load has begun.
 */
import { useNavigate } from '@tanstack/react-router'
import { useEffect, useState } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { queryClient, reportEvent } from '#packages/openapi-client/index.ts'
import { detach } from '../error-reporting/detach.ts'
import { TimeoutError } from '../time/with-timeout.ts'
import type { SignOut } from './use-auth.ts'
import type { DesktopSession } from './desktop-session.ts'
import { type AttemptCounter, NetworkError } from './fetch-session.ts'
import { forgetCachedAnswers } from './forget-cached-answers.ts'
import { findSessionToRecordOn, loadSession } from './load-session.ts'
import { showSignInNotice } from './sign-in-notice.ts'

interface SessionLoad {
  session: DesktopSession | null
  loading: boolean
  error: Error | null
}

/** Loads the signed-in user's record, and leads back to the sign-in page when it cannot be had. */
export function useInitializeSession(logout: SignOut): SessionLoad {
  const navigate = useNavigate()
  const [state, setState] = useState<SessionLoad>({ session: null, loading: true, error: null })

  useEffect(() => {
    const { auth } = window.desktopBridge
    // Raised by each load and by the cleanup; a load whose number differs is outdated and may no
    // longer touch the page.
    let latestLoad = 0
    // Mirrors the shown session for the sign-in listener, which would see only the state of the
    // render that created it.
    let loaded: DesktopSession | null = null

    const load = async () => {
      const number = ++latestLoad
      const isNewest = () => number === latestLoad
      const startedAt = performance.now()
      const attempts: AttemptCounter = { count: 0 }
      loaded = null
      setState({ session: null, loading: true, error: null })
      const show = (session: DesktopSession) => {
        // The cache is emptied before the session is published, so that pages shown for the new
        // user find no earlier answers.
        forgetCachedAnswers(queryClient)
        loaded = session
        setState({ session, loading: false, error: null })
      }
      try {
        const session = await loadSession(attempts)
        if (!isNewest()) return
        reportSessionReady({ startedAt, now: performance.now(), outcome: 'fresh', attemptCount: attempts.count })
        show(session)
      } catch (thrown) {
        if (!isNewest()) return
        const error = thrown instanceof Error ? thrown : new Error('Unknown error')
        reportSessionReady({ startedAt, now: performance.now(), outcome: 'failed', attemptCount: attempts.count })
        const last = await findSessionToRecordOn(error)
        // Looking for the stored record takes time too, so a sign-in may have come since the check
        // above.
        if (!isNewest()) return
        if (last) return show(last)
        // Loading stays true beside the error until signing out and navigating are over.
        setState({ session: null, loading: true, error })
        await signOut(isNewest, whySignedOut(error))
        if (isNewest()) setState({ session: null, loading: false, error })
      }
    }

    // A failing logout is only logged, so the user still gets to the sign-in page.
    const signOut = async (isCurrent: () => boolean, notice?: string) => {
      try {
        await logout({ atOnce: true })
      } catch (error) {
        console.error('Failed to sign out:', error)
      }
      if (!isCurrent()) return
      if (notice) showSignInNotice(notice)
      await navigate({ to: '/login' })
    }

    const expire = async () => {
      // Expiry does not raise the number itself; if it has changed once logout is done, somebody
      // has signed in and must not be led away.
      const loadBefore = latestLoad
      loaded = null
      setState((current) => ({ ...current, session: null }))
      await signOut(() => latestLoad === loadBefore)
    }

    const subscriptions = [
      // The ids on the page have to fit the token that its requests carry. The same user may sign in again in mid-recording, and keeps the page.
      auth.onAuthSuccess(({ userId, orgId }) => {
        if (loaded?.user.id !== userId || loaded.organization_id !== orgId) detach(load(), 'load the new session')
      }),
      auth.onSessionExpired(() => detach(expire(), 'leave after the session has expired'))
    ]
    detach(load(), 'load the session')
    return () => {
      // Outdates whatever load still runs, so it neither reports nor signs anybody out.
      latestLoad++
      for (const unsubscribe of subscriptions) unsubscribe()
    }
  }, [logout, navigate])

  return state
}

/** Only for a reason that the user can do something about. */
function whySignedOut(error: Error): string | undefined {
  if (!(error instanceof NetworkError || error instanceof TimeoutError)) return undefined
  return translate('desktop:signIn.outOfReach', 'Kiroa could not be reached, so you were signed out. Is this computer online?')
}

/**
 * The duration covers the whole load, with retries and the waits between them.
 */
function reportSessionReady(load: { startedAt: number; now: number; outcome: 'fresh' | 'failed'; attemptCount: number }): void {
  const { startedAt, now, outcome, attemptCount } = load
  reportEvent('session', 'ready', { duration_ms: Math.round(now - startedAt), outcome, attempt_count: attemptCount })
}

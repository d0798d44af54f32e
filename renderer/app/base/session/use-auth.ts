import { useCallback, useEffect, useRef, useState } from 'react'
import type { AuthSession } from '#shared/session/auth-session.ts'
import { detach } from '../error-reporting/detach.ts'
import { useSignInTroubleNotice } from './sign-in-notice.ts'
import { checkSignIn, shouldApplyStartupAuthResult } from './startup-auth-check.ts'
import { tellFailedSignOut } from './tell-failed-sign-out.ts'
import { dismissUnsavedWorkNotice, showUnsavedWorkNotice } from './unsaved-work-notice.ts'

/** With `atOnce` nothing is waited for: the session is of no use any more. */
export type SignOut = (options?: { atOnce?: boolean }) => Promise<void>

export interface Auth {
  isAuthenticated: boolean
  /** True until the check at the start has ended. */
  isLoading: boolean
  session: AuthSession | null
  logout: SignOut
}

type AuthResetReason = 'logout' | 'session_expired'

/** What the features have to do when a user leaves. */
export interface LeavingSteps {
  /** Runs while the session still stands. Answers with a sentence for each thing that is not saved and keeps the user from leaving. */
  finishWork(): Promise<string[]>
  /** Forgets the user; `showSignedOut` is the part that this hook has in it. */
  performAuthReset(reason: AuthResetReason, showSignedOut: () => void): void
}

/** Follows who is signed in. The main process knows; the page only mirrors it. */
export function useAuth({ finishWork, performAuthReset }: LeavingSteps): Auth {
  const [isAuthenticated, setIsAuthenticated] = useState(false)
  const [session, setSession] = useState<AuthSession | null>(null)
  const [isLoading, setIsLoading] = useState(true)
  /** How often somebody has come or gone. What was begun before that concerns nobody any more. */
  const changes = useRef(0)
  useSignInTroubleNotice(isAuthenticated)

  const reset = useCallback(
    (reason: AuthResetReason) => {
      changes.current++
      dismissUnsavedWorkNotice()
      performAuthReset(reason, () => {
        setIsAuthenticated(false)
        setSession(null)
      })
    },
    [performAuthReset]
  )

  const logout = useCallback<SignOut>(
    async function logout({ atOnce } = {}) {
      const changesBefore = changes.current
      const isOver = () => changes.current !== changesBefore
      if (!atOnce) {
        const unsaved = await finishWork()
        if (isOver()) return
        if (unsaved.length > 0) return showUnsavedWorkNotice(unsaved, () => void logout({ atOnce: true }).catch(tellFailedSignOut))
      }
      await window.desktopBridge.auth.logout()
      if (!isOver()) reset('logout')
    },
    [finishWork, reset]
  )

  useEffect(() => {
    const { auth } = window.desktopBridge
    const ending = new AbortController()
    let isLiveLoginApplied = false

    const applyLiveLogin = async () => {
      const change = ++changes.current
      const liveSession = await auth.getSession()
      if (ending.signal.aborted || change !== changes.current) return
      isLiveLoginApplied = true
      setSession(liveSession)
      setIsAuthenticated(true)
    }

    const applyStartupCheck = async () => {
      const found = await checkSignIn(ending.signal)
      if (ending.signal.aborted) return
      if (shouldApplyStartupAuthResult({ authenticated: found.isAuthenticated, liveLoginApplied: isLiveLoginApplied })) {
        setSession(found.session)
        setIsAuthenticated(found.isAuthenticated)
      }
      setIsLoading(false)
    }

    const subscriptions = [
      auth.onAuthSuccess(() => detach(applyLiveLogin(), 'read the new session')),
      auth.onSessionExpired(() => reset('session_expired'))
    ]
    detach(applyStartupCheck(), 'check who is signed in')
    return () => {
      ending.abort()
      for (const unsubscribe of subscriptions) unsubscribe()
    }
  }, [reset])

  return { isAuthenticated, isLoading, session, logout }
}

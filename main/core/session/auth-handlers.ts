/*
 * Connects the page's calls about signing in to the functions that carry them out, and answers its
 * questions from the stored session.
 */
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import { answerMainWindow } from '../channels/page-calls.ts'
import { log } from './auth-log.ts'
import { openLoginInBrowser } from './browser-sign-in.ts'
import { logout } from './sign-out.ts'
import { getSession, getToken } from './stored-session.ts'

/** Lets the page sign in and out, and ask who is signed in. */
export function registerAuthHandlers(): void {
  answerMainWindow(IPC_CHANNELS.AUTH_LOGIN, openLoginInBrowser)
  answerMainWindow(IPC_CHANNELS.AUTH_LOGOUT, logout)
  // The page is told null, not undefined, when there is no token.
  answerMainWindow(IPC_CHANNELS.AUTH_GET_TOKEN, () => getToken() ?? null)
  answerMainWindow(IPC_CHANNELS.AUTH_GET_SESSION, () => getSession() ?? null)
  // Having a token is the whole test; the backend is not asked.
  answerMainWindow(IPC_CHANNELS.AUTH_IS_AUTHENTICATED, () => getToken() !== undefined)
  log.info('Auth IPC handlers registered')
}

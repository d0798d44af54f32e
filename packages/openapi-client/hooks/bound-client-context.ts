/*
 * Builds one client together with the read and write hooks bound to it, so that requests and
 * cached answers share a single set of settings. The cache, the toast and the log go to the hooks;
 * what remains configures the client.
 */
import type { QueryClient } from '@tanstack/react-query'
import { shapeApiError } from '../client/api-failure.ts'
import { createClient, type Client, type ClientSettings } from '../client/client.ts'
import { createBoundKiroaHooks, type BoundHooks } from './bound-hooks.ts'
import type { DisplayToast, LogError } from './mutation-handlers.ts'

/**
 * The caller supplies the cache, so whatever else uses the same `queryClient` sees the answers
 * that these hooks store.
 */
export interface BoundClientSettings extends Pick<ClientSettings, 'baseUrl' | 'fetch' | 'onResponse'> {
  queryClient: QueryClient
  toast: DisplayToast
  logError: LogError
}

/** A client with the hooks that read and write through it. */
export interface BoundClientContext extends BoundHooks {
  client: Client
}

/**
 * The rest pattern hands `createClient` everything not named here. A setting added for the hooks
 * alone has to be named too, or it ends up among the client's settings.
 */
export function createBoundClientContext({ queryClient, toast, logError, ...settings }: BoundClientSettings): BoundClientContext {
  // `shapeError` stands after the spread, so nothing in `settings` can take its place: the hooks
  // are typed to fail with an `ApiFailure`.
  const client = createClient({ ...settings, shapeError: shapeApiError })
  return { client, ...createBoundKiroaHooks({ queryClient, client, displayToast: toast, logError }) }
}

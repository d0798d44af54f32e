/*
 * Joins the text sync routes into one Hono app under two base paths, one for connections and one
 * for contacts. Requests under either base first pass through texts.attend, which gets the method
 * and path as one line and the next step to run, so it can record, delay or fail a request around
 * its work.
 */
import { Hono } from 'hono'
import type { BackendParts } from '../backend-parts.ts'
import type { SignedInEnvironment } from '../sign-in/signed-in-environment.ts'
import { connectionRoutes } from './connection-routes.ts'
import { deviceKeyRoutes } from './device-key-routes.ts'
import { historyImportRoutes } from './history-import-routes.ts'
import { contactMessagesRoute, ingestRoute } from './message-routes.ts'
import { policyRoutes } from './policy-routes.ts'

const CONNECTIONS = '/api/v1/imessage_connections'
const CONTACTS = '/api/v1/imessage_contacts'

/** All that text sync asks. */
export function textsRoutes({ records, texts }: BackendParts): Hono<SignedInEnvironment> {
  const routes = new Hono<SignedInEnvironment>()
  // Hono runs handlers in the order they are added, so this wrapper has to come before the routes
  // below. Cutting the path at the base drops whatever prefix the app is mounted under.
  for (const base of [CONNECTIONS, CONTACTS]) {
    routes.use(`${base}/*`, ({ req }, next) => texts.attend(`${req.method} ${req.path.slice(req.path.indexOf(base))}`, next))
  }
  return routes
    .route(CONNECTIONS, connectionRoutes(records))
    .route(CONNECTIONS, deviceKeyRoutes(records))
    .route(CONNECTIONS, policyRoutes(records))
    .route(CONNECTIONS, historyImportRoutes(records))
    .route(CONNECTIONS, ingestRoute(records))
    .route(CONTACTS, contactMessagesRoute(records))
}

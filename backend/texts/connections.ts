/*
 * Keeps the rules for a person's connections, one for each device, of which at most one is meant
 * to hold the lease. A lease is an expiry time plus a generation number: acquiring raises the
 * number, renewing moves only the time, and releasing clears the time. The require functions throw
 * before a route changes anything, and callers have to run them themselves, since the functions
 * that write don't check the generation.
 */
import { randomUUID } from 'node:crypto'
import type { Context } from 'hono'
import type { ImessageConnection } from '#packages/openapi-client/operations/index.ts'
import { conflict, notFound, Problem } from '../http/problem.ts'
import type { SignedInEnvironment } from '../sign-in/signed-in-environment.ts'
import type { Records } from '../storage/records.ts'
import type { ConnectionRecord } from './text-records.ts'

/** Three of the app's heartbeats. */
const LEASE_MS = 90_000

/** How a connection stands before its device has proved itself. */
export const UNVERIFIED = {
  status: 'unverified',
  public_key: null,
  device_key_algorithm: null,
  device_key_verified_at: null,
  verified_at: null,
  sync_enabled: false
} satisfies Partial<ConnectionRecord>

export function connectionsOf(records: Records, userId: string): ConnectionRecord[] {
  const all = records.of('imessage_connection').all()
  return all.filter(({ user_id }) => user_id === userId)
}

/** The connection that a request's path names. Somebody else's does not exist for it. */
export function findConnection(records: Records, context: Context<SignedInEnvironment>): ConnectionRecord {
  const connection = records.of('imessage_connection').get(context.req.param('connectionId') ?? '')
  // A missing connection has no user_id and fails the same comparison, so both cases get the same
  // answer.
  if (connection?.user_id !== context.get('user').id) throw notFound('There is no such connection')
  return connection
}

/** A device that registers again gets the connection that it has. */
export function registerConnection(records: Records, user_id: string, device_id: string): ConnectionRecord {
  // The known record comes back untouched, with its key, its status and any lease it holds.
  const known = connectionsOf(records, user_id).find((connection) => connection.device_id === device_id)
  // Generation 0 is never granted: the first lease gets 1.
  const unleased = { lease_generation: 0, lease_expires_at: null, last_heartbeat_at: null }
  return known ?? records.of('imessage_connection').put({ id: randomUUID(), user_id, device_id, ...UNVERIFIED, ...unleased })
}

export function holdsLease({ lease_expires_at }: ConnectionRecord): boolean {
  // At the very moment of expiry the lease is already gone.
  return lease_expires_at !== null && Date.parse(lease_expires_at) > Date.now()
}

/** A person has one lease. Each grant of it is a new generation, which makes all earlier ones stale. */
export function acquireLease(records: Records, connection: ConnectionRecord): ConnectionRecord {
  const all = connectionsOf(records, connection.user_id)
  // The connection's own lease is no hindrance, so a device that restarts can acquire again at
  // once, under a new generation.
  if (all.some((other) => other.id !== connection.id && holdsLease(other))) {
    throw conflict('Another device holds the lease', { code: 'lease_held' })
  }
  // Counted over all of the person's connections: with generations 3 and 5 the next is 6,
  // whichever device asks. The stored connection is itself in the list, so Math.max has at least
  // one number.
  const lease_generation = Math.max(...all.map((one) => one.lease_generation)) + 1
  // A revoked device may come back, but begins anew.
  return renewLease(records, { ...connection, ...(connection.status === 'revoked' && UNVERIFIED), lease_generation })
}

export function renewLease(records: Records, connection: ConnectionRecord): ConnectionRecord {
  const now = new Date()
  const lease_expires_at = new Date(now.getTime() + LEASE_MS).toISOString()
  // Stores the whole record it was given, which is how the new generation from acquireLease gets
  // saved.
  return records.of('imessage_connection').put({ ...connection, lease_expires_at, last_heartbeat_at: now.toISOString() })
}

export function releaseLease(records: Records, { id }: ConnectionRecord): ConnectionRecord {
  // The generation stays, so the next grant counts on from it.
  return records.of('imessage_connection').change(id, { lease_expires_at: null })
}

export function requireLease(connection: ConnectionRecord, generation: number): void {
  if (!holdsLease(connection) || generation !== connection.lease_generation) {
    throw conflict('This lease is no longer held', { code: 'lease_stale' })
  }
}

export function requireVerifiedKey({ device_key_verified_at }: ConnectionRecord): void {
  if (!device_key_verified_at) throw forbidden('The device has not proved its key', 'device_key_not_verified')
}

/** What it takes to send texts. */
export function requireRightToSend(connection: ConnectionRecord, generation: number): void {
  // The order decides which error a device sees first: a stale lease, then an unproved key, then
  // sync that is off.
  requireLease(connection, generation)
  requireVerifiedKey(connection)
  if (!connection.sync_enabled) throw forbidden('The owner has not turned sync on', 'sync_not_enabled')
}

export function forbidden(message: string, code: string): Problem {
  return new Problem(403, message, { details: { code } })
}

export function presentConnection(record: ConnectionRecord): { connection: ImessageConnection } {
  // Names what is held back from the answer. A field added to the record goes out to the app
  // unless it is listed here.
  const { user_id: _user, device_id: _device, public_key: _key, ...connection } = record
  return { connection }
}

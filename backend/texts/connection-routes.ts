/*
 * Maps each request to the lease functions in connections.ts. A handler reads the body if there is
 * one, finds the caller's own connection, checks what the step demands, and answers with the
 * presented record. The signed-in user has to be in the context before these routes run.
 */
import { Hono } from 'hono'
import * as z from 'zod'
import { readBody } from '../http/read-body.ts'
import type { SignedInEnvironment } from '../sign-in/signed-in-environment.ts'
import type { Records } from '../storage/records.ts'
import {
  acquireLease,
  findConnection,
  holdsLease,
  presentConnection,
  registerConnection,
  releaseLease,
  renewLease,
  requireLease,
  requireVerifiedKey
} from './connections.ts'

/** A Mac's connection, its lease, and its owner's consent. */
export function connectionRoutes(records: Records): Hono<SignedInEnvironment> {
  return new Hono<SignedInEnvironment>()
    .post('/', async (context) => {
      const { device_id } = await readBody(context, z.strictObject({ device_id: z.guid() }))
      return context.json(presentConnection(registerConnection(records, context.get('user').id, device_id)))
    })
    .get('/:connectionId/status', (context) => {
      const found = findConnection(records, context)
      // offline is worked out from the lease at the moment of asking and is not stored, so it
      // turns true by itself once heartbeats stop.
      return context.json({ connection: { ...presentConnection(found).connection, offline: !holdsLease(found) } })
    })
    .post('/:connectionId/_acquire_lease', (context) => {
      return context.json(presentConnection(acquireLease(records, findConnection(records, context))))
    })
    .post('/:connectionId/_heartbeat', async (context) => {
      const { lease_generation } = await readBody(context, z.strictObject({ lease_generation: z.int() }))
      const connection = findConnection(records, context)
      // renewLease checks nothing itself, so this has to come first. A lease that has run out
      // can't be revived by a heartbeat; the device must acquire a new one.
      requireLease(connection, lease_generation)
      return context.json(presentConnection(renewLease(records, connection)))
    })
    .post('/:connectionId/_disconnect', (context) => {
      return context.json(presentConnection(releaseLease(records, findConnection(records, context))))
    })
    .post('/:connectionId/_set_sync_enabled', async (context) => {
      const body = await readBody(context, z.strictObject({ lease_generation: z.int(), sync_enabled: z.boolean() }))
      const connection = findConnection(records, context)
      // Turning sync off needs the current lease and a verified key just as turning it on does.
      requireLease(connection, body.lease_generation)
      requireVerifiedKey(connection)
      return context.json(presentConnection(records.of('imessage_connection').change(connection.id, { sync_enabled: body.sync_enabled })))
    })
}

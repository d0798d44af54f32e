/*
 * Takes a device from an unknown key to an active connection in three requests: register the key,
 * ask for a challenge, send back its signature. The last two need the lease, and under one and the
 * same generation. Open challenges live in the Secrets object made by one call of deviceKeyRoutes,
 * while the key and the result are stored in the connection.
 */
import { createPublicKey, randomBytes, verify, type KeyObject } from 'node:crypto'
import { Hono } from 'hono'
import * as z from 'zod'
import type { ImessageChallenge } from '#packages/openapi-client/operations/index.ts'
import { invalid } from '../http/problem.ts'
import { readBody } from '../http/read-body.ts'
import { Secrets } from '../sign-in/secrets.ts'
import type { SignedInEnvironment } from '../sign-in/signed-in-environment.ts'
import type { Records } from '../storage/records.ts'
import { findConnection, forbidden, presentConnection, requireLease, UNVERIFIED } from './connections.ts'

const CHALLENGE_LIFETIME_MS = 2 * 60_000
/**
 * Part of the signed bytes and also sent with each challenge. Changing it makes signatures over
 * the old text fail.
 */
const SIGNED_MESSAGE_PREFIX = 'kiroa-imessage-device-verification-v1'

const KeySchema = z.strictObject({ public_key: z.base64(), algorithm: z.literal('ecdsa_p256_sha256') })

/** A device proves that it holds the key that it registered, by signing a challenge that is good for one try. */
export function deviceKeyRoutes(records: Records): Hono<SignedInEnvironment> {
  const connections = records.of('imessage_connection')
  const challenges = new Secrets<{ connectionId: string; generation: number; nonce: string }>(CHALLENGE_LIFETIME_MS)

  return new Hono<SignedInEnvironment>()
    .post('/:connectionId/_register_device_key', async (context) => {
      const { public_key, algorithm } = await readBody(context, KeySchema)
      const connection = findConnection(records, context)
      // A revoked connection has to acquire a lease first, which sets it back to unverified.
      if (connection.status === 'revoked') throw forbidden('The connection was revoked', 'connection_revoked')
      // Called only for its throw, so that an unusable key is never stored.
      readKey(public_key)
      // Sending the same key again keeps its verification. A different key resets everything in
      // UNVERIFIED, sync included.
      if (public_key === connection.public_key) return context.json(presentConnection(connection))
      return context.json(
        presentConnection(connections.change(connection.id, { ...UNVERIFIED, public_key, device_key_algorithm: algorithm }))
      )
    })
    .post('/:connectionId/_verification_challenge', async (context) => {
      const { lease_generation } = await readBody(context, z.strictObject({ lease_generation: z.int() }))
      const connection = findConnection(records, context)
      requireLease(connection, lease_generation)
      const nonce = randomBytes(24).toString('base64url')
      const { secret, expiresAt } = challenges.issue({ connectionId: connection.id, generation: lease_generation, nonce })
      return context.json({
        challenge_id: secret,
        lease_generation,
        nonce,
        expires_at: new Date(expiresAt).toISOString(),
        signed_message_prefix: SIGNED_MESSAGE_PREFIX
      } satisfies ImessageChallenge)
    })
    .post('/:connectionId/_verify', async (context) => {
      const { challenge_id, signature } = await readBody(context, z.strictObject({ challenge_id: z.string(), signature: z.base64() }))
      const connection = findConnection(records, context)
      // Taken before the checks below, so a failed try uses the challenge up and the device has to
      // ask for another.
      const challenge = challenges.take(challenge_id)
      // Also catches a challenge that was issued for another connection.
      if (challenge?.connectionId !== connection.id) throw forbidden('The challenge is unknown, used or expired', 'challenge_invalid')
      // The generation comes from the challenge, not from the request. If it was issued under 4
      // and the lease has since been acquired again as 5, the proof is refused.
      requireLease(connection, challenge.generation)
      if (!connection.public_key) throw forbidden('The device has registered no key', 'device_key_missing')
      // The device has to sign exactly these four parts, joined by line breaks with none at the
      // end; the generation is written as a decimal number.
      const signed = Buffer.from([SIGNED_MESSAGE_PREFIX, connection.id, challenge.generation, challenge.nonce].join('\n'))
      // For this kind of key Node expects the signature in DER form by default.
      if (!verify('sha256', signed, readKey(connection.public_key), Buffer.from(signature, 'base64'))) {
        throw forbidden('The signature is not that of the registered key', 'signature_invalid')
      }
      const now = new Date().toISOString()
      // sync_enabled is left as it is, so a newly proved key doesn't turn sync on.
      return context.json(
        presentConnection(connections.change(connection.id, { status: 'active', device_key_verified_at: now, verified_at: now }))
      )
    })
}

function readKey(base64: string): KeyObject {
  try {
    const key = createPublicKey({ key: Buffer.from(base64, 'base64'), format: 'der', type: 'spki' })
    // prime256v1 is OpenSSL's name for P-256. A valid key of another kind falls through to the
    // same refusal as unreadable bytes.
    if (key.asymmetricKeyDetails?.namedCurve === 'prime256v1') return key
  } catch {
    // What is no key is refused like a key of another kind.
  }
  throw invalid('public_key: has to be a P-256 key in SPKI DER form')
}

/*
 * Keeps the P-256 key pair with which this Mac proves itself, and signs messages with it. The
 * private key lies encrypted in the settings and, after first use, in memory. Both the public key
 * and the signatures come from the same cached pair.
 */
import { createPrivateKey, createPublicKey, generateKeyPairSync, sign, type KeyObject } from 'node:crypto'
import { errorName } from '../../core/errors/error-name.ts'
import { logger } from '../../core/log/logger.ts'
import { secureStorage, settings } from '../../core/storage.ts'

/**
 * Sent along with the public key, so it has to agree with the curve and the hash used below.
 */
export const DEVICE_KEY_ALGORITHM = 'ecdsa_p256_sha256'
const PRIVATE_KEY_STORE_KEY = 'imessage.device_key.private_pkcs8_encrypted'

/**
 * A class of its own lets device verification recognise this failure and not retry it.
 */
export class DeviceKeyUnavailableError extends Error {
  override name = 'DeviceKeyUnavailableError'
}

interface DeviceKeyPair {
  privateKey: KeyObject
  publicKeySpkiDerBase64: string
}

const log = logger.child({ service: 'ImessageDeviceKeyStore' })
let cachedKeyPair: DeviceKeyPair | undefined

export function getOrCreateDevicePublicKey(): string {
  return loadOrCreateKeyPair().publicKeySpkiDerBase64
}

/** The signature in DER form, as base64. */
export function signVerificationMessage(message: string): string {
  return sign('sha256', Buffer.from(message), loadOrCreateKeyPair().privateKey).toString('base64')
}

function loadOrCreateKeyPair(): DeviceKeyPair {
  // A failed load leaves the cache empty, so the next call tries again.
  return (cachedKeyPair ??= readOrGenerateKeyPair())
}

function readOrGenerateKeyPair(): DeviceKeyPair {
  // Checked before a key is read or made, so none is stored unencrypted.
  if (!secureStorage().isEncryptionAvailable())
    throw new DeviceKeyUnavailableError('Secure storage is not available on this system. Cannot store the iMessage device key safely.')
  const stored = settings().get(PRIVATE_KEY_STORE_KEY)
  try {
    if (typeof stored === 'string') return keysFromPkcs8Pem(secureStorage().decryptString(Buffer.from(stored, 'base64')))
  } catch (error) {
    log.warn('Stored iMessage device key could not be read; replacing it: %s', errorName(error))
  }
  const pkcs8Pem = generateKeyPairSync('ec', { namedCurve: 'prime256v1' }).privateKey.export({ type: 'pkcs8', format: 'pem' }).toString()
  // Saved before it is used: if saving throws, no key is handed out that the next start would
  // lack.
  settings().set(PRIVATE_KEY_STORE_KEY, secureStorage().encryptString(pkcs8Pem).toString('base64'))
  log.info('Generated new iMessage device key')
  return keysFromPkcs8Pem(pkcs8Pem)
}

function keysFromPkcs8Pem(pkcs8Pem: string): DeviceKeyPair {
  const privateKey = createPrivateKey(pkcs8Pem)
  return { privateKey, publicKeySpkiDerBase64: createPublicKey(privateKey).export({ type: 'spki', format: 'der' }).toString('base64') }
}

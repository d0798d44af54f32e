import { createCipheriv, createDecipheriv, randomBytes, randomUUID } from 'node:crypto'
import { closeSync, fchmodSync, fstatSync, linkSync, mkdirSync, openSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const ALGORITHM = 'aes-256-gcm'
const KEY_LENGTH = 32
/** The first byte of all that is encrypted, so that a later version can tell it from its own. */
const FORMAT_VERSION = 1
const NONCE_LENGTH = 12
const TAG_LENGTH = 16
const HEADER_LENGTH = 1 + NONCE_LENGTH + TAG_LENGTH

/**
 * Encrypts secrets for the settings with a random key that only this user can read. The key lies in a file of its own,
 * so that a copy of the settings alone gives nothing away.
 */
export class SecureStorage {
  readonly #folder: string
  readonly #keyPath: string
  #key: Buffer | undefined

  constructor(folder: string) {
    this.#folder = folder
    this.#keyPath = join(folder, 'secure-storage.key')
  }

  /** False when the key can neither be read nor made; the other two operations then fail with the reason. */
  isEncryptionAvailable(): boolean {
    try {
      this.#loadKey()
      return true
    } catch {
      return false
    }
  }

  encryptString(text: string): Buffer {
    const nonce = randomBytes(NONCE_LENGTH)
    const cipher = createCipheriv(ALGORITHM, this.#loadKey(), nonce, { authTagLength: TAG_LENGTH })
    const secret = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
    return Buffer.concat([Buffer.of(FORMAT_VERSION), nonce, cipher.getAuthTag(), secret])
  }

  /** Fails for bytes that were changed or encrypted with another key. */
  decryptString(bytes: Uint8Array): string {
    if (bytes[0] !== FORMAT_VERSION || bytes.length < HEADER_LENGTH) throw new Error('These bytes were not encrypted by this app')
    const nonce = bytes.subarray(1, 1 + NONCE_LENGTH)
    const decipher = createDecipheriv(ALGORITHM, this.#loadKey(), nonce, { authTagLength: TAG_LENGTH })
    decipher.setAuthTag(bytes.subarray(1 + NONCE_LENGTH, HEADER_LENGTH))
    return Buffer.concat([decipher.update(bytes.subarray(HEADER_LENGTH)), decipher.final()]).toString('utf8')
  }

  #loadKey(): Buffer {
    this.#key ??= this.#readKey() ?? this.#createKey()
    return this.#key
  }

  #readKey(): Buffer | undefined {
    const key = readPrivateFile(this.#keyPath)
    if (!key || key.length === KEY_LENGTH) return key
    // Such a key opens nothing any more. It is kept, and what it had locked fails to decrypt, so the user signs in again.
    renameSync(this.#keyPath, `${this.#keyPath}.damaged-${Date.now()}`)
    return undefined
  }

  /** Of two processes that start at once, both take the key of the one that came first. */
  #createKey(): Buffer {
    mkdirSync(this.#folder, { recursive: true, mode: 0o700 })
    const draft = `${this.#keyPath}.${randomUUID()}`
    try {
      writeFileSync(draft, randomBytes(KEY_LENGTH), { mode: 0o600, flag: 'wx', flush: true })
      // Unlike a rename, a link never replaces a key that is there already.
      linkSync(draft, this.#keyPath)
    } catch (error) {
      if (!hasCode(error, 'EEXIST')) throw error
    } finally {
      rmSync(draft, { force: true })
    }
    const key = this.#readKey()
    if (!key) throw new Error(`The key in ${this.#keyPath} cannot be used`)
    return key
  }
}

/** The content of a file, or nothing when there is none. A file that others could read is closed to them first. */
function readPrivateFile(path: string): Buffer | undefined {
  let file: number
  try {
    file = openSync(path, 'r')
  } catch (error) {
    if (hasCode(error, 'ENOENT')) return undefined
    throw error
  }
  try {
    // Windows keeps the user's folder private and knows no such modes.
    if (process.platform !== 'win32' && (fstatSync(file).mode & 0o077) !== 0) fchmodSync(file, 0o600)
    return readFileSync(file)
  } finally {
    closeSync(file)
  }
}

function hasCode(error: unknown, code: string): boolean {
  return error instanceof Error && 'code' in error && error.code === code
}

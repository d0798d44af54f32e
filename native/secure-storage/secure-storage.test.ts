/*
 * Runs `SecureStorage` on real folders below the system's temporary one and checks what it
 * encrypts, what it refuses and how it treats its key file. An instance loads its key once and
 * keeps it, so a new instance on the same folder stands for a restart and has to find the key on
 * the disk. The folder is not made beforehand: the storage does that when it first needs a key.
 * Paths are set anew before each test, and the whole tree is removed after it.
 */
import { randomBytes } from 'node:crypto'
import { chmodSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { SecureStorage } from './secure-storage.ts'

// With `spy` the module keeps its real functions, and a single call can still be replaced, as the
// race at the end needs.
vi.mock('node:crypto', { spy: true })

const unreadable = /unable to authenticate data|not encrypted by this app/

let parent: string
let folder: string
let keyPath: string

beforeEach(() => {
  parent = mkdtempSync(join(tmpdir(), 'secure-storage-'))
  folder = join(parent, 'user data')
  keyPath = join(folder, 'secure-storage.key')
})
afterEach(() => rmSync(parent, { recursive: true }))

describe('SecureStorage', () => {
  it('reads after a restart what it encrypted, and gives nothing away', () => {
    const secret = 'tokén 🔑'
    const first = new SecureStorage(folder)
    expect(first.isEncryptionAvailable()).toBe(true)
    const encrypted = first.encryptString(secret)

    expect(new SecureStorage(folder).decryptString(encrypted)).toBe(secret)
    expect(encrypted.includes('tok')).toBe(false)
    expect(first.encryptString(secret).equals(encrypted)).toBe(false)
    expect(statSync(keyPath).mode & 0o777).toBe(0o600)
    expect(statSync(folder).mode & 0o777).toBe(0o700)
    expect(readdirSync(folder)).toEqual(['secure-storage.key'])
  })

  it('refuses bytes that were changed, cut or come from elsewhere', () => {
    const storage = new SecureStorage(folder)
    const encrypted = storage.encryptString('secret')
    // The word gives 1 + 12 + 16 + 6 = 35 bytes. A change to byte 0 turns version 1 into 0 and
    // fails the first check; a change to the nonce, the tag or the text is found only when the tag
    // is compared.
    for (const position of encrypted.keys()) {
      const changed = Buffer.from(encrypted)
      changed[position]! ^= 1
      expect(() => storage.decryptString(changed)).toThrow(unreadable)
    }
    expect(() => storage.decryptString(encrypted.subarray(0, -1))).toThrow(unreadable)
    // Shorter than the header of 29 bytes, so it is refused before the key is loaded.
    expect(() => storage.decryptString(encrypted.subarray(0, 20))).toThrow(unreadable)
    expect(() => storage.decryptString(Buffer.alloc(0))).toThrow(unreadable)
    expect(() => new SecureStorage(join(parent, 'another user')).decryptString(encrypted)).toThrow(unreadable)
  })

  it('closes a key to others that they could read', () => {
    const encrypted = new SecureStorage(folder).encryptString('secret')
    chmodSync(keyPath, 0o644)
    expect(new SecureStorage(folder).decryptString(encrypted)).toBe('secret')
    expect(statSync(keyPath).mode & 0o777).toBe(0o600)
  })

  it('keeps a damaged key, fails for what it had locked, and lets the user sign in again', () => {
    const encrypted = new SecureStorage(folder).encryptString('old')
    const remains = readFileSync(keyPath).subarray(0, 10)
    writeFileSync(keyPath, remains)

    const storage = new SecureStorage(folder)
    expect(() => storage.decryptString(encrypted)).toThrow(unreadable)
    expect(new SecureStorage(folder).decryptString(storage.encryptString('new'))).toBe('new')
    const kept = readdirSync(folder).find((name) => name.includes('damaged'))
    expect(readFileSync(join(folder, kept!)).equals(remains)).toBe(true)
  })

  it('is not available where the key can be neither read nor made', () => {
    mkdirSync(keyPath, { recursive: true })
    expect(new SecureStorage(folder).isEncryptionAvailable()).toBe(false)
    writeFileSync(join(parent, 'file'), '')
    const storage = new SecureStorage(join(parent, 'file'))
    expect(storage.isEncryptionAvailable()).toBe(false)
    expect(() => storage.encryptString('secret')).toThrow(/ENOTDIR|EEXIST/)
  })

  it('takes the key of another process that starts at the same moment and is faster', () => {
    let encrypted: Buffer | undefined
    // While this process makes its key, the other one puts its own in place.
    vi.mocked(randomBytes).mockImplementationOnce((size: number) => {
      // The replacement serves one call only, so the calls made in here get real bytes. When the
      // slower storage then links its draft, the link fails with EEXIST, and it reads this key
      // instead of using its own.
      encrypted = new SecureStorage(folder).encryptString('secret')
      return randomBytes(size)
    })
    const slower = new SecureStorage(folder)
    expect(slower.isEncryptionAvailable()).toBe(true)
    expect(slower.decryptString(encrypted!)).toBe('secret')
    expect(new SecureStorage(folder).decryptString(slower.encryptString('mine'))).toBe('mine')
  })
})

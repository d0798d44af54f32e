/*
 * Runs the reader against real database files. Each test gets a temporary folder of its own, a
 * MessagesFile that writes a database there and a reader on the same path. Both stay open side by
 * side, so what a test writes through one has to show up through the other. The last test needs no
 * data: it sets the platform and the environment and checks which path comes out.
 */
import { existsSync, mkdtempSync, readdirSync, readlinkSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { hostPlatform } from '../host/host-platform.ts'
import { getDefaultDatabasePath, MessagesReader } from './messages-reader.ts'
import { ReadOnlyFile } from './read-only-file.ts'
import { MessagesFile } from './test-support/messages-file.ts'

vi.mock('../host/host-platform.ts')

let folder: string
let path: string
let file: MessagesFile
let reader: MessagesReader

const at = (ms: number) => new Date(Date.UTC(2026, 4, 1) + ms)

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'messages-'))
  // In a file URL the question mark would end the name and pass mode=rw, and the hash and percent
  // sign have meanings as well. The reader adds its own ?mode=ro, so this opens only if the name
  // is escaped.
  path = join(folder, "it's 100% mine?mode=rw#.db")
  file = new MessagesFile(path)
  reader = await MessagesReader.open(path)
})

afterEach(async () => {
  vi.unstubAllEnvs()
  await reader.close()
  file.close()
  rmSync(folder, { recursive: true })
})

test('lists the one-to-one chats by their latest message, in pages or by a text', async () => {
  file.addChat('+15550000')
  file.addChat('Ann@Example.com', { name: 'Ann', isFiltered: true })
  file.addChat('+15550002', { dropsIncomingMessages: true })
  file.addChat('crowd', { isGroup: true })
  file.addMessage('Ann@Example.com', 'unread', { at: at(3), isRead: false })
  // Unread but sent by the owner, so it does not count: Ann's chat ends up with one, not two.
  file.addMessage('Ann@Example.com', 'mine', { at: at(1), isRead: false, isFromMe: true })
  file.addMessage('+15550002', 'read', { at: at(2) })
  file.addMessage('crowd', 'to all', { at: at(4), isRead: false })

  const plain = { name: null, unreadCount: 0, isFiltered: false, dropsIncomingMessages: false }
  // SQLite takes NULL as smaller than any number, so the descending order puts the chat without
  // messages last.
  const chats = [
    { ...plain, chatId: 'iMessage;-;Ann@Example.com', name: 'Ann', lastMessageAt: at(3), unreadCount: 1, isFiltered: true },
    { ...plain, chatId: 'iMessage;-;+15550002', lastMessageAt: at(2), dropsIncomingMessages: true },
    { ...plain, chatId: 'iMessage;-;+15550000', lastMessageAt: null }
  ]
  expect(await reader.listChats({ limit: 50 })).toEqual(chats)
  expect(await reader.listChats({ limit: 1, offset: 1 })).toEqual([chats[1]])
  expect(await reader.listChatActivity({ limit: 1, offset: 1 })).toEqual([{ chatId: 'iMessage;-;+15550002', lastMessageAt: at(2) }])
  expect(await reader.listChats({ search: 'ann@example.COM' })).toEqual([chats[0]])
  // With LIKE the first two would be wildcards and match chats; instr takes them literally, and
  // the third stays a bound value.
  for (const search of ['%', '_', "' OR 1 --"]) expect(await reader.listChats({ search })).toEqual([])
})

test('reads messages newest first, also those written since it was opened', async () => {
  const chatId = file.addChat('+15550001')
  expect(await reader.getMessages({ limit: 1 })).toEqual([])
  const first = file.addMessage('+15550001', 'Grüße 👋\n', { at: at(1) })
  const photo = file.addMessage('+15550001', null, { at: at(2), isFromMe: true })
  // Same time as the photo, so the higher ROWID decides and this one comes first.
  const sameTime = file.addMessage('+15550001', 'same time', { at: at(2) })
  const reaction = file.addMessage('+15550001', 'Liked', { at: at(3), isReaction: true })
  const other = file.addMessage('+15550002', 'elsewhere', { at: at(4) })
  const late = file.addMessage('+15550001', 'delivered late', { at: at(0) })

  const ids = async (query: object) => (await reader.getMessages({ limit: 50, ...query })).map(({ id }) => id)
  expect(await ids({ limit: 2 })).toEqual([other, reaction])
  expect(await ids({ chatId })).toEqual([reaction, sameTime, photo, first, late])
  expect(await ids({ chatId, since: at(2), excludeReactions: true })).toEqual([sameTime, photo])
  expect(await ids({ chatId: "x' OR 1 --" })).toEqual([])
  // Without the reaction the order is sameTime, photo, first, late; skipping one and taking two
  // leaves photo and first. The photo's row does hold a handle, which the reader hides on the
  // owner's messages.
  expect(await reader.getMessages({ chatId, limit: 2, offset: 1, excludeReactions: true })).toEqual([
    { id: photo, isFromMe: true, createdAt: at(2), text: null, handle: null },
    { id: first, isFromMe: false, createdAt: at(1), text: 'Grüße 👋\n', handle: '+15550001' }
  ])
})

test('neither changes a file nor makes one, and fails on what is no database', async () => {
  const opened = await ReadOnlyFile.open(path)
  await expect(opened.all("INSERT INTO handle (id) VALUES ('x') RETURNING id", {})).rejects.toThrow(/readonly/)
  await opened.close()

  const elsewhere = join(folder, 'other.db')
  await expect(MessagesReader.open(elsewhere)).rejects.toThrow(/unable to open/)
  expect(existsSync(elsewhere)).toBe(false)
  writeFileSync(elsewhere, 'a shopping list'.repeat(100))
  await expect(MessagesReader.open(elsewhere)).rejects.toThrow(/not a database/)
  // All files share one thread, so the failed openings must leave this reader working.
  expect(await reader.listChats({ limit: 1 })).toEqual([])
})

test('a closed reader lets go of its file and reads no other', async () => {
  // Lists this process's descriptors, the SQLite thread's included. The one that readdirSync used
  // is listed too but closed by then, hence existsSync.
  const openFiles = () =>
    readdirSync('/proc/self/fd').filter((fd) => existsSync(`/proc/self/fd/${fd}`) && readlinkSync(`/proc/self/fd/${fd}`).startsWith(folder))
  const readOnce = async () => {
    const another = await MessagesReader.open(path)
    await another.getMessages({ limit: 1 })
    await another.close()
    return another
  }
  // The first round may open a connection that is then kept for reuse, so counting starts after
  // it.
  const closed = await readOnce()
  const before = openFiles().length
  for (let turn = 0; turn < 20; turn++) await readOnce()
  expect(openFiles()).toHaveLength(before)

  const otherFile = new MessagesFile(join(folder, 'other.db'))
  const id = otherFile.addMessage('+15550001', 'another file')
  // Takes over the idle connection that the closed reader gave back, with its kept statements. The
  // old reader must be refused rather than read this file.
  const next = await MessagesReader.open(join(folder, 'other.db'))
  await expect(closed.getMessages({ limit: 1 })).rejects.toThrow('The file is closed')
  expect(await next.getMessages({ limit: 1 })).toMatchObject([{ id }])
  await next.close()
  otherFile.close()
})

test('the default file exists on macOS only, and a packaged build takes no other', () => {
  vi.stubEnv('KIROA_MESSAGES_DB', path)
  vi.mocked(hostPlatform).mockReturnValue('win32')
  expect(getDefaultDatabasePath).toThrow(expect.objectContaining({ name: 'MessagesReaderError', code: 'PLATFORM' }))
  vi.mocked(hostPlatform).mockReturnValue('darwin')
  expect(getDefaultDatabasePath()).toBe(path)
  vi.stubEnv('BUILD_PACKAGED', 'true')
  expect(getDefaultDatabasePath()).toMatch(/Library\/Messages\/chat\.db$/)
})

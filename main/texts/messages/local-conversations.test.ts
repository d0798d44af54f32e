/*
 * Runs the listing, the lookup of a chat and the readiness check against a database file in a
 * temporary folder. Each test has a folder of its own, and the environment variable leads the
 * reader to a file that is not there until the test writes it. Only the platform is mocked, so the
 * answers pass through the real file check, query and paging.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { hostPlatform } from '#native/host/host-platform.ts'
import { MessagesFile } from '#native/messages/test-support/messages-file.ts'
import { findLocalChatForHandle, listEligibleConversations } from './local-conversations.ts'
import { checkPhotonReadiness } from './photon-readiness.ts'

vi.mock('#native/host/host-platform.ts')

let folder: string
let path: string

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'conversations-'))
  path = join(folder, 'chat.db')
  vi.stubEnv('KIROA_MESSAGES_DB', path)
  vi.mocked(hostPlatform).mockReturnValue('darwin')
})
afterEach(() => rmSync(folder, { recursive: true }))

/**
 * The file is closed again before the code under test opens it.
 */
function fill(write: (file: MessagesFile) => void): void {
  const file = new MessagesFile(path)
  file.inOneGo(() => write(file))
  file.close()
}

// The second case arranges nothing, because a missing file already counts as a lack of permission.
// The third file can be opened, so it passes the access check and fails only when it is read as a
// database.
it.each([
  ['unsupported-platform', () => vi.mocked(hostPlatform).mockReturnValue('win32')],
  ['permission-required', () => {}],
  ['initialization-error', () => writeFileSync(path, 'This is no database, and it is long enough to be looked at.'.repeat(20))]
])('reads nothing and says %s', async (reason, arrange) => {
  arrange()
  expect(await listEligibleConversations()).toEqual({ ok: false, reason })
  // The same states that the listing returns as a reason make the lookup throw.
  await expect(findLocalChatForHandle('+12025550101')).rejects.toThrow(`Messages can't be read (${reason})`)
})

it('shares a check that is pending, and sees a change with the next', async () => {
  const [first, second] = await Promise.all([checkPhotonReadiness(), checkPhotonReadiness()])
  // Identity and not mere equality shows that there was one check: two checks would give two
  // objects.
  expect(first).toBe(second)
  fill(() => {})
  expect([first.state, (await checkPhotonReadiness()).state]).toEqual(['permission-required', 'ready'])
})

it('pages through the conversations, of which hidden and empty chats are none', async () => {
  // More than one scan batch of 200, so the later pages need a second read of the chats.
  const handles = Array.from({ length: 250 }, (_, index) => `+1202555${1000 + index}`)
  fill((file) => {
    file.addChat('filtered@example.com', { isFiltered: true })
    file.addChat('blocked@example.com', { dropsIncomingMessages: true })
    file.addChat('empty@example.com')
    for (const hidden of ['filtered@example.com', 'blocked@example.com']) file.addMessage(hidden, 'Hello')
    // Each message is a second older than the one before, which makes the order of the handles the
    // expected order. Half are the owner's own, yet the participant must still be the other side.
    for (const [index, handle] of handles.entries())
      file.addMessage(handle, 'Hello', { at: new Date(Date.UTC(2025, 0, 1) - index * 1000), isFromMe: index % 2 === 0 })
  })
  // An offset of 150 leaves exactly one full page of 100, which must not claim that there is more.
  const pages = await Promise.all([undefined, { offset: 150 }, { offset: 200 }, { offset: 1, limit: 2 }].map(listEligibleConversations))
  expect(pages.map((page) => page.ok && [page.conversations.map((one) => one.participantHandle), page.hasMore])).toEqual([
    [handles.slice(0, 100), true],
    [handles.slice(150), false],
    [handles.slice(200), false],
    [handles.slice(1, 3), true]
  ])
})

it('finds the chat of exactly a handle, even a hidden one', async () => {
  fill((file) => {
    file.addChat('Ann@Example.com', { isFiltered: true })
    file.addMessage('joann@example.com', 'Hello')
  })
  expect(await findLocalChatForHandle(' ann@example.com')).toEqual({ chatId: 'iMessage;-;Ann@Example.com', handle: 'Ann@Example.com' })
  expect(await findLocalChatForHandle('oann@example.com')).toBeNull()
})

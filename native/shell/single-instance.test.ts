/*
 * Starts the app several times within this one process, on a fresh temporary folder per test, and
 * checks which start wins the folder and what the running one hears from the others.
 */
import { mkdirSync, mkdtempSync, readdirSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { becomeSingleInstance } from './single-instance.ts'

/** With a name that is too long for the address of a socket. */
const newUserData = () => mkdtempSync(join(tmpdir(), 'user-data-'.repeat(12)))

it('listens in a folder that no other user can enter, even if it was open before', async () => {
  const userData = newUserData()
  const folder = join(userData, 'instance')
  mkdirSync(folder, { mode: 0o755 })
  expect(await becomeSingleInstance(userData, [], () => true)).toBe(true)
  expect(readdirSync(folder).map((name) => statSync(join(folder, name)).isSocket())).toEqual([true])
  // The mask keeps the bits of group and others: the folder's first mode, 0o755, would leave 0o055
  // here.
  expect(statSync(folder).mode & 0o077).toBe(0)
})

it('lets one of many starts follow a process that crashed, and hands it the links of the others', async () => {
  const userData = newUserData()
  mkdirSync(join(userData, 'instance'))
  writeFileSync(join(userData, 'instance', '7'), '')
  const hear = vi.fn((_argv: string[]) => true)
  const links = ['a', 'b', 'c', 'd']
  const isFirst = await Promise.all(links.map((link) => becomeSingleInstance(userData, [link], hear)))
  expect(isFirst.filter(Boolean)).toHaveLength(1)
  // Each call holds one argv, so two levels of flattening leave the bare links. Promise.all keeps
  // the order of the starts, so an index stands for the same start in both arrays.
  expect(hear.mock.calls.flat(2).sort()).toEqual(links.filter((_, index) => !isFirst[index]))
})

it('does not leave while the running app declines its command line', async () => {
  const userData = newUserData()
  // The first answer is false, so the later start waits, asks again and then hears true.
  const hear = vi.fn(() => true).mockReturnValueOnce(false)
  await becomeSingleInstance(userData, [], hear)
  expect(await becomeSingleInstance(userData, ['link'], () => true)).toBe(false)
  expect(hear).toHaveBeenCalledTimes(2)
})

/*
 * Tries the check for private folders on real folders, links and rights, and takes the text of its
 * error, or its silence, as the judgement. What a test cannot easily arrange is pretended: the
 * tables of users and groups, the current user's number, and the home. The folders are made inside
 * one that others may enter, since within a closed one nothing further would be refused.
 */
import { chmodSync, chownSync, mkdirSync, symlinkSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { dirname, join, relative } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { SHARED_FOLDER, temporaryFolder } from '../test-support/temporary-folder.ts'
import { requirePrivateFolder } from './private-folder.ts'

vi.mock('node:fs/promises', { spy: true })

/** Root's own group is never anybody else's. */
const [user, group] = [process.getuid!(), process.getgid!() || 1234]

/** Folders within one another, each with its rights. Answers the innermost. */
function folderWith(...modes: number[]): string {
  return modes.reduce((parent, mode) => {
    const folder = join(parent, 'folder')
    mkdirSync(folder)
    chownSync(folder, user, group)
    chmodSync(folder, mode)
    return folder
  }, openFolder())
}

function openFolder(): string {
  const folder = temporaryFolder(SHARED_FOLDER)
  chmodSync(folder, 0o755)
  return folder
}

/**
 * `ann` is the current user and has `group` as her main one; `names` are its listed members, with
 * commas between.
 */
function setGroupMembers(names: string): void {
  const tables: Record<string, string> = {
    '/etc/passwd': `ann:x:${user}:${group}\n`,
    '/etc/group': `root:x:0:\nstaff:x:${group}:${names}\n`
  }
  const read = vi.mocked(readFile).mockImplementation(async (path) => tables[path as string]!)
  onTestFinished(() => void read.mockReset())
}

const OPEN = /^Other users of this computer can write in .*folder, and could take or replace the video/

// The rights go from the outside in. `[0o700, 0o777]` passes because nobody else gets as far as
// the inner folder; `[0o777, 0o700]` fails because the inner one, closed as it is, could be
// renamed and replaced.
it.each<[string, number[], string, RegExp?]>([
  ['of the user alone', [0o700], ''],
  ['that everybody may only read', [0o755], ''],
  ['in which everybody keeps what is theirs', [0o1777], ''],
  ['that nobody else can reach', [0o700, 0o777], ''],
  ['that the user’s own group may write', [0o775], 'ann'],
  ['that a group of several may write', [0o775], 'ann,ben', OPEN],
  ['that everybody may write', [0o777], '', OPEN],
  ['inside one that everybody may write', [0o777, 0o700], '', OPEN]
])('judges a folder %s', async (_, modes, members, refusal = /^$/) => {
  setGroupMembers(members)
  const said = await requirePrivateFolder(folderWith(...modes)).then(
    () => '',
    (error: Error) => error.message
  )
  expect(said).toMatch(refusal)
})

it('refuses a folder of another user, also behind a link', async () => {
  const folder = folderWith(0o755)
  const link = join(openFolder(), 'link')
  symlinkSync(folder, link)
  await requirePrivateFolder(link)

  // Only root can give a folder away. Anybody else keeps it and becomes a different user for the
  // check, so the owner's number is foreign either way.
  if (user === 0) chownSync(folder, 1234, 0)
  else vi.spyOn(process, 'getuid').mockReturnValue(user + 1)
  onTestFinished(() => void vi.restoreAllMocks())
  for (const path of [folder, link]) await expect(requirePrivateFolder(path)).rejects.toThrow('belongs to another user')
})

it('judges the way to each link, wherever the last one leads', async () => {
  const [target, between] = [folderWith(0o700, 0o700), folderWith(0o755)]
  symlinkSync(dirname(target), join(between, 'second'))
  const first = join(openFolder(), 'first')
  symlinkSync(relative(dirname(first), join(between, 'second')), first)
  const path = join(first, 'folder')
  await requirePrivateFolder(path)
  // The target stays closed to others. What is opened is the folder that holds the second link,
  // where the link could be swapped.
  chmodSync(between, 0o777)
  await expect(requirePrivateFolder(path)).rejects.toThrow(between)
})

it('asks for no owner where nobody else can come, nor above the home', async () => {
  const disk = folderWith(0o700, 0o755)
  if (user === 0) chownSync(disk, 1234, 0)
  await requirePrivateFolder(disk)

  const home = folderWith(0o777, 0o755)
  await expect(requirePrivateFolder(home)).rejects.toThrow(OPEN)
  // The way is now judged from the home down, so the open folder above it no longer counts.
  vi.stubEnv('HOME', home)
  onTestFinished(() => void vi.unstubAllEnvs())
  await requirePrivateFolder(home)
})

import { lstat, readFile, realpath, stat } from 'node:fs/promises'
import { dirname } from 'node:path'
import { OTHERS_COULD_CHANGE_VIDEO } from '#shared/media/meeting-recording.ts'

const [GROUP_WRITES, GROUP_ENTERS, ALL_WRITE, ALL_ENTER] = [0o020, 0o010, 0o002, 0o001]
/** In such a folder only the owner of an entry may rename or remove it. */
const STICKY = 0o1000

/**
 * Fails, in words for the user, when another user of the machine could put something else in the folder's place or into it. Recordings
 * are written and exported by path, so that user would get them, or have the user's own files overwritten.
 */
export async function requirePrivateFolder(folder: string): Promise<void> {
  // Windows has other rights, and keeps a user's folders to the user.
  if (process.getuid === undefined) return
  // Where a link leads elsewhere, both ways count.
  for (const path of new Set([folder, await realpath(folder)])) await requirePrivateWay(path, process.getuid())
}

async function requirePrivateWay(folder: string, user: number): Promise<void> {
  // What lies in a folder that nobody else can enter is safe, whatever its own rights say. Some disks give them to everybody.
  let isOutOfReach = false
  for (const path of wayTo(folder)) {
    const [entry, { uid, gid, mode }] = [await lstat(path), await stat(path)]
    const othersMay = async (inGroup: number, all: number) => (mode & all) !== 0 || ((mode & inGroup) !== 0 && (await isShared(gid, user)))

    if ([entry.uid, uid].some((owner) => owner !== user && owner !== 0))
      throw new Error(
        `${path} belongs to another user of this computer, who ${OTHERS_COULD_CHANGE_VIDEO}. Record into a folder of your own.`
      )
    if (!isOutOfReach && (mode & STICKY) === 0 && (await othersMay(GROUP_WRITES, ALL_WRITE)))
      throw new Error(
        `Other users of this computer can write in ${path}, and ${OTHERS_COULD_CHANGE_VIDEO}. Let only yourself write there, and try again.`
      )
    isOutOfReach ||= !(await othersMay(GROUP_ENTERS, ALL_ENTER))
  }
}

/** The folders from the root to this one. */
function wayTo(folder: string): string[] {
  const parent = dirname(folder)
  return parent === folder ? [folder] : [...wayTo(parent), folder]
}

/** Whether anybody else belongs to the group. On many systems each user has one of their own, which may write wherever they may. */
async function isShared(gid: number, user: number): Promise<boolean> {
  if (gid === 0) return false
  const [accounts, groups] = await Promise.all(['/etc/passwd', '/etc/group'].map(readTable))
  const own = accounts!.find(([, , uid]) => uid === String(user))
  // Accounts that come over the network are not listed, so nothing is known of their groups.
  if (!own) return true
  const listed = groups!.find(([, , id]) => id === String(gid))?.[3]?.split(',') ?? []
  const members = [...listed, ...accounts!.flatMap(([name, , , group]) => (group === String(gid) ? name : []))]
  return members.some((name) => name && name !== own[0] && name !== 'root')
}

async function readTable(path: string): Promise<string[][]> {
  return (await readFile(path, 'utf8')).split('\n').map((line) => line.split(':'))
}

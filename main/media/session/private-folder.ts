import { lstat, readFile, readlink, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, relative, resolve } from 'node:path'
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
  const link = await requirePrivateWay(folder, process.getuid())
  if (link) await requirePrivateFolder(resolve(dirname(link), await readlink(link), relative(link, folder)))
}

/** Judges all that lies on the way to the folder, up to a first link. That is answered: the rest of the way lies elsewhere. */
async function requirePrivateWay(folder: string, user: number): Promise<string | undefined> {
  // The owner of "/" is the administrator, also in a container, where users have other numbers than outside.
  const trusted = [user, (await stat('/')).uid]
  // What lies in a folder that nobody else can enter is safe, whatever its own rights say. Some disks give them to everybody.
  let isOutOfReach = false
  for (const path of wayTo(folder)) {
    const entry = await lstat(path)
    if (!isOutOfReach && !trusted.includes(entry.uid))
      throw new Error(
        `${path} belongs to another user of this computer, who ${OTHERS_COULD_CHANGE_VIDEO}. Have an administrator give it to you, and try again.`
      )
    if (entry.isSymbolicLink()) return path

    const { gid, mode } = entry
    const othersMay = async (inGroup: number, all: number) => (mode & all) !== 0 || ((mode & inGroup) !== 0 && (await isShared(gid, user)))
    if (!isOutOfReach && (mode & STICKY) === 0 && (await othersMay(GROUP_WRITES, ALL_WRITE)))
      throw new Error(
        `Other users of this computer can write in ${path}, and ${OTHERS_COULD_CHANGE_VIDEO}. Let only yourself write there, and try again.`
      )
    isOutOfReach ||= !(await othersMay(GROUP_ENTERS, ALL_ENTER))
  }
  return undefined
}

/** The folders down to this one, from the user's home or the root on. Who could change the way to the home could do anything as the user. */
function wayTo(folder: string): string[] {
  const parent = dirname(folder)
  return parent === folder || folder === homedir() ? [folder] : [...wayTo(parent), folder]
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

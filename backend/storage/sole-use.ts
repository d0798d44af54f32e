import { mkdirSync, realpathSync } from 'node:fs'
import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { claimInstanceSocket, SOCKET_FOLDER } from '#packages/instance-socket/instance-socket.ts'

const claimed = new Set<string>()

/** Claims a data folder until this program ends, however it does. Two on the same data would spoil them, whatever their ports. */
export async function claimFolder(folder: string): Promise<void> {
  mkdirSync(folder, { recursive: true })
  // One folder can have several names.
  const path = realpathSync(folder)
  if (claimed.has(path)) return
  const claim = await claimInstanceSocket(path)
  if ('holder' in claim) throw new Error(`A backend runs on the data in ${path}. End it first.`)
  claim.server.on('connection', (visitor) => visitor.destroy())
  claimed.add(path)
}

/** Deletes all that a claimed folder holds, but for the claim. */
export async function emptyFolder(folder: string): Promise<void> {
  const names = (await readdir(folder)).filter((name) => name !== SOCKET_FOLDER)
  await Promise.all(names.map((name) => rm(join(folder, name), { recursive: true, force: true })))
}

import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { mkdirSync, realpathSync, rmSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

const claimed = new Set<string>()

/** Claims a data folder until this program ends, however it does. Two on the same data would spoil them, whatever their ports. */
export async function claimFolder(folder: string): Promise<void> {
  mkdirSync(folder, { recursive: true })
  // One folder can have several names.
  const path = realpathSync(folder)
  if (claimed.has(path)) return
  const hash = createHash('sha256').update(path).digest('hex').slice(0, 32)
  // Linux and Windows have addresses that vanish with their program. Elsewhere it is a file, which a killed one leaves.
  const passing: Partial<Record<NodeJS.Platform, string>> = {
    linux: `\0kiroa-backend-${hash}`,
    win32: String.raw`\\.\pipe\kiroa-backend-${hash}`
  }
  const file = join(tmpdir(), `kiroa-backend-${hash}.sock`)
  const address = passing[process.platform] ?? file
  if (await isAnswered(address)) throw new Error(`A backend runs on the data in ${path}. End it first.`)
  rmSync(file, { force: true })
  const claim = createServer((visitor) => visitor.destroy())
  claim.unref().listen(address)
  await once(claim, 'listening')
  claimed.add(path)
}

function isAnswered(address: string): Promise<boolean> {
  return new Promise((settle) => {
    const visit = connect(address, () => {
      visit.destroy()
      settle(true)
    })
    visit.on('error', () => settle(false))
  })
}

import { spawn } from 'node:child_process'

// A browser that was not running yet may keep the opener waiting for as long as it runs.
const ACCEPTED_AFTER_MS = 2000

/** Hands an address to the program that the system opens such addresses with. The caller has checked the address. */
export function openUrl(url: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const [program, ...args] = opener(new URL(url).href)
    const child = spawn(program, args, { detached: true, stdio: 'ignore' })
    child.unref()
    const accepted = setTimeout(resolve, ACCEPTED_AFTER_MS)
    child.once('error', (error) => {
      clearTimeout(accepted)
      reject(error)
    })
    child.once('exit', (code) => {
      clearTimeout(accepted)
      if (code === 0) resolve()
      else reject(new Error(`${program} could not open the address (exit code ${code})`))
    })
  })
}

function opener(url: string): [string, ...string[]] {
  if (process.platform === 'darwin') return ['/usr/bin/open', url]
  if (process.platform === 'win32') return ['rundll32', 'url.dll,FileProtocolHandler', url]
  return ['xdg-open', url]
}

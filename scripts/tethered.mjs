import { readFileSync } from 'node:fs'

/**
 * The command that runs a program no longer than this process lives: on Linux the kernel asks it to end, even after a kill.
 * @param {string} program
 * @param {string[]} args
 * @returns {[program: string, args: string[]]}
 */
export function tethered(program, args) {
  return process.platform === 'linux' ? ['setpriv', ['--pdeathsig', 'TERM', program, ...args]] : [program, args]
}

/**
 * Calls back once the npm that runs this script has gone. It runs it through a shell, which passes no signal on.
 * @param {() => void} onGone
 */
export function watchNpm(onGone) {
  if (process.platform !== 'linux' || process.env.npm_lifecycle_event !== 'start') return
  const npm = findNpm(process.ppid)
  if (!npm) return
  const watch = setInterval(() => {
    if (findNpm(process.ppid) === npm) return
    clearInterval(watch)
    onGone()
  }, 500).unref()
}

/**
 * The nearest npm among a process and its ancestors.
 * @param {number} pid
 * @returns {number | undefined}
 */
function findNpm(pid) {
  try {
    const status = readFileSync(`/proc/${pid}/status`, 'utf8')
    return /^Name:\s+npm\b/.test(status) ? pid : findNpm(Number(/^PPid:\s+(\d+)/m.exec(status)?.[1]))
  } catch {
    return undefined
  }
}

/**
 * The command that runs a program no longer than this process lives: on Linux the kernel asks it to end, even after a kill.
 * @param {string} program
 * @param {string[]} args
 * @returns {[program: string, args: string[]]}
 */
export function tethered(program, args) {
  return process.platform === 'linux' ? ['setpriv', ['--pdeathsig', 'TERM', program, ...args]] : [program, args]
}

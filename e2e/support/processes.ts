/*
 * Takes one `ps` snapshot of the running processes and follows the parent ids in it downwards.
 */
import { execFileSync } from 'node:child_process'

export interface RunningProcess {
  pid: number
  parent: number
  command: string
}

export function runningProcesses(): RunningProcess[] {
  // The `=` signs leave out the header, so that each line is a process.
  const table = execFileSync('ps', ['-eo', 'pid=,ppid=,args='], { encoding: 'utf8' }).trim().split('\n')
  return table
    .map((line) => /(\d+) +(\d+) (.*)/.exec(line)!)
    .map(([, pid, parent, command]) => ({ pid: Number(pid), parent: Number(parent), command: command! }))
}

/** All processes that were started by this one, by those, and so on. */
export function descendants(ancestor: number): RunningProcess[] {
  const processes = runningProcesses()
  // If 10 started 20 and 20 started 30, `below(10)` gives 20, then 30, but not 10.
  const below = (parent: number): RunningProcess[] =>
    processes.filter((entry) => entry.parent === parent).flatMap((entry) => [entry, ...below(entry.pid)])
  return below(ancestor)
}

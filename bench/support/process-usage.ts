import { readdirSync, readFileSync } from 'node:fs'

const TICKS_A_SECOND = 100

export interface ProcessState {
  pid: number
  parent: number
  name: string
  ownSeconds: number
  /** Of the process and of those children that have ended. */
  seconds: number
}

export const sum = (numbers: number[]): number => numbers.reduce((total, number) => total + number, 0)

export const secondsOf = (processes: ProcessState[]): number => sum(processes.map((one) => one.seconds))

export const isBrowser = ({ name }: ProcessState): boolean => /chrom|msedge/.test(name)

/** A process and all that came from it, but for those left out and theirs. */
export function processesOf(ancestor: number, isLeftOut: (one: ProcessState) => boolean = () => false): ProcessState[] {
  const all = allProcesses()
  const family = all.filter(({ pid }) => pid === ancestor)
  for (const { pid } of family) family.push(...all.filter((one) => one.parent === pid && !isLeftOut(one)))
  return family
}

/** Memory that several processes share counts for each by its share. */
export const megabytes = ({ pid }: ProcessState): number => megabytesOf(pid, 'Pss')

/** Without the program's files, whose share rises and falls with every other browser on the machine. */
export const dataMegabytes = ({ pid }: ProcessState): number => megabytesOf(pid, 'Pss_Anon') + megabytesOf(pid, 'Pss_Shmem')

function megabytesOf(pid: number, field: string): number {
  try {
    return Number(new RegExp(`^${field}: +(\\d+)`, 'm').exec(readFileSync(`/proc/${pid}/smaps_rollup`, 'utf8'))?.[1] ?? 0) / 1024
  } catch {
    // The process has just ended.
    return 0
  }
}

export function allProcesses(): ProcessState[] {
  // "self" is there as well, and would count whoever asks again.
  const entries = readdirSync('/proc').filter((entry) => /^\d/.test(entry))
  return entries.flatMap((entry) => {
    try {
      const [, pid, name = '', rest = ''] = /^(\d+) \((.*)\) (.*)$/s.exec(readFileSync(`/proc/${entry}/stat`, 'utf8')) ?? []
      const fields = rest.split(' ').map(Number)
      const seconds = (first: number, end: number): number => sum(fields.slice(first, end)) / TICKS_A_SECOND
      return pid ? { pid: Number(pid), parent: fields[1] ?? 0, name, ownSeconds: seconds(11, 13), seconds: seconds(11, 15) } : []
    } catch {
      // No process, or one that has just ended.
      return []
    }
  })
}

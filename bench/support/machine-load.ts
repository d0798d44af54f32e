import { cpus } from 'node:os'
import { allProcesses, processesOf, sum } from './process-usage.ts'

/** The part of the machine that other programs may use before they tell in the figures. */
const HARMLESS = 0.1

/** Notes what the machine does from now on. The function it gives says how much of that was this benchmark's, and whether the rest spoils its figures. */
export function watchLoad(): () => string {
  const startedAt = performance.now()
  const busyBefore = busySeconds()
  const secondsBefore = new Map(allProcesses().map((one) => [one.pid, one.ownSeconds]))
  return () => {
    const family = new Set(processesOf(process.pid).map(({ pid }) => pid))
    // Programs that have ended meanwhile are missing, but so are the browsers of ended apps, which are this benchmark's.
    const strangers = allProcesses().filter(({ pid }) => !family.has(pid))
    const others = sum(strangers.map((one) => one.ownSeconds - (secondsBefore.get(one.pid) ?? 0)))
    const own = busySeconds() - busyBefore - others
    const coresTaken = (others * 1000) / (performance.now() - startedAt)
    const cores = cpus().length
    const load = `Processor time: ${own.toFixed()} s. Beside it, other programs kept ${coresTaken.toFixed(1)} of ${cores} cores busy.`
    return coresTaken > cores * HARMLESS ? `${load}\nThat makes these figures worthless: run it again on a quiet machine.` : load
  }
}

function busySeconds(): number {
  return sum(cpus().map(({ times: { user, nice, sys, irq } }) => user + nice + sys + irq)) / 1000
}

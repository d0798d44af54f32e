import { cpus } from 'node:os'
import { processesOf, secondsOf, sum } from './process-usage.ts'

/** The part of the machine that other programs may use before they tell in the figures. */
const HARMLESS = 0.1

/** Notes what the machine does from now on. The function it gives says how much of that was this benchmark's, and whether the rest spoils its figures. */
export function watchLoad(): () => string {
  const start = { time: performance.now(), busy: busySeconds(), own: ownSeconds() }
  return () => {
    const seconds = (performance.now() - start.time) / 1000
    const own = ownSeconds() - start.own
    const others = Math.max(0, busySeconds() - start.busy - own) / seconds
    const cores = cpus().length
    const load = `Processor time: ${own.toFixed()} s. Beside it, other programs kept ${others.toFixed(1)} of ${cores} cores busy.`
    return others > cores * HARMLESS ? `${load}\nThat makes these figures worthless: run it again on a quiet machine.` : load
  }
}

const ownSeconds = (): number => secondsOf(processesOf(process.pid))

function busySeconds(): number {
  return sum(cpus().map(({ times: { user, nice, sys, irq } }) => user + nice + sys + irq)) / 1000
}

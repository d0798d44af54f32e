/*
 * Rotates the waiting messages with two counters: one advances on an interval, the other follows
 * it after a short delay. While they differ, the message counts as changing.
 */
import { useEffect, useState } from 'react'

const PREPARATION_MESSAGES = [
  'Analyzing your value proposition...',
  'Researching company recent updates...',
  'Reviewing email conversations...',
  'Studying past meeting notes...',
  'Identifying key decision makers...',
  'Crafting personalized talking points...',
  'Building your meeting playbook...'
]

const DEFAULT_INTERVAL_MS = 3_000
const TRANSITION_DURATION_MS = 300

/** One message after the other, round and round, for whoever waits for a preparation. */
export function usePreparationMessages({ intervalMs = DEFAULT_INTERVAL_MS } = {}): { currentMessage: string; isTransitioning: boolean } {
  // The step grows without end and is wrapped only when read: with seven messages, step 7 shows
  // the first again.
  const [step, setStep] = useState(0)
  const [settledStep, setSettledStep] = useState(0)

  useEffect(() => {
    const timer = setInterval(() => setStep((before) => before + 1), intervalMs)
    return () => clearInterval(timer)
  }, [intervalMs])

  // At the default pace step 1 comes at 3000 ms and settles at about 3300. An interval shorter
  // than the delay would cancel each timeout before it fires, and the transition would not end.
  useEffect(() => {
    const timer = setTimeout(() => setSettledStep(step), TRANSITION_DURATION_MS)
    return () => clearTimeout(timer)
  }, [step])

  return { currentMessage: PREPARATION_MESSAGES[step % PREPARATION_MESSAGES.length]!, isTransitioning: step !== settledStep }
}

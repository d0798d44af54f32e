/*
 * Checks at which moments the solver names the lone other person in a call. Readings are merged
 * over a default in which just Ana is present, so a test states no more than what differs.
 */
import { expect, it } from 'vitest'
import { RosterSolver, type RosterObservation } from './roster-solver.ts'

function solverAfter(...readings: Partial<RosterObservation>[]): RosterSolver {
  const solver = new RosterSolver()
  const anaAlone = { remoteNames: [' Ana '], unnamedRemoteTiles: 0, participantCount: null, observedAtMs: 0, selfKnown: true }
  for (const reading of readings) solver.update({ ...anaAlone, ...reading })
  return solver
}

it('names the one other person until seven seconds after the last reading', () => {
  // The second reading comes within the seven seconds and extends the span, which then ends at
  // 5000 + 7000 = 12,000, that moment included.
  const solver = solverAfter({}, { observedAtMs: 5000, countRequired: true, participantCount: 2 })
  expect([-1, 0, 12_000, 12_001].map((ms) => solver.candidateAt(ms))).toEqual([undefined, 'Ana', 'Ana', undefined])
})

it.each<Partial<RosterObservation>>([
  { unnamedRemoteTiles: 1 },
  { remoteNames: ['Ana', 'Bo'] },
  { participantCount: 3 },
  { countRequired: true },
  { selfKnown: false },
  { truncated: true }
])('stops at a reading with %j', (doubt) => {
  const solver = solverAfter({}, { ...doubt, observedAtMs: 2000 })
  expect([solver.candidateAt(1500), solver.candidateAt(2500)]).toEqual(['Ana', undefined])
})

it('waits fifteen seconds once somebody else has been seen', () => {
  // Ana's span opens at 1000 with two names seen, so it qualifies at 16,000. Gaps of 6000 keep it
  // one span.
  const solver = solverAfter({ remoteNames: ['Bo'] }, ...[1000, 7000, 13_000].map((observedAtMs) => ({ observedAtMs })))
  expect([500, 15_999, 16_000].map((ms) => solver.candidateAt(ms))).toEqual(['Bo', undefined, 'Ana'])
})

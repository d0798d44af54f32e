/*
 * Checks in one sequence how noted apps become helper arguments; the order counts, because the
 * module remembers the last match.
 */
import { expect, it } from 'vitest'
import { noteWindowsCaptureApps, wasapiFollowArgs } from './followed-app.ts'

it('follows the first app that it knows the program of, and keeps it while there is none', () => {
  expect(wasapiFollowArgs()).toEqual([])
  // The unknown identity is passed over, and the search ends at Zoom before it reaches slack.exe.
  noteWindowsCaptureApps(['com.unknown', 'Zoom.EXE', 'slack.exe'])
  expect(wasapiFollowArgs()).toEqual(['--follow-process', 'zoom.exe'])
  noteWindowsCaptureApps(['com.unknown'])
  expect(wasapiFollowArgs()).toEqual(['--follow-process', 'zoom.exe'])
  noteWindowsCaptureApps(['MSTeams_8wekyb3d8bbwe'])
  expect(wasapiFollowArgs()).toEqual(['--follow-process', 'ms-teams.exe'])
})

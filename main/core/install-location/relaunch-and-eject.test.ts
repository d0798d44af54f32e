/*
 * Checks the relaunch script by running it in a real shell, with the programs it calls replaced by
 * small scripts that log their arguments. The order of the logged lines shows the order of the
 * steps, and each replaced program can be told when to succeed or fail. Because the script runs
 * detached, the log file is polled until its last line shows that the script is through.
 */
import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { relaunchAndEject } from './relaunch-and-eject.ts'
import { systemTools } from './system-tools.ts'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'relaunch-'))
})
afterEach(() => rmSync(folder, { recursive: true }))

/**
 * Quotes, spaces and $(x) must reach the programs unchanged, not be read by the shell. The
 * brackets, dots and plus sign have a meaning in a pattern and must be matched literally by pkill.
 */
const relaunch = {
  installedBundle: `/Users/ann/Applications/It's "Kiroa" $(x).app`,
  diskImageVolume: '/Volumes/Kiroa 1.2 (beta) [new]+',
  launchedBundle: '/private/var/AppTranslocation/A-B/d/Kiroa.app'
}

/** Runs the real script in a real shell, with each program played by one that writes down how it was called. */
async function runWith(answers: { kill: string; hdiutil: string }): Promise<string[]> {
  const calls = join(folder, 'calls')
  for (const name of ['kill', 'sleep', 'pkill', 'open', 'hdiutil']) {
    const answer = answers[name as keyof typeof answers] ?? 'exit 0'
    const count = `count=$(grep -c "^${name}|" ${calls})`
    // Each call logs itself first and then counts the lines with its own name, so count is 1 on
    // the first call. The answer comes last and gives the exit status.
    writeFileSync(join(folder, name), `#!/bin/sh\n{ printf '${name}'; printf '|%s' "$@"; echo; } >> ${calls}\n${count}\n${answer}\n`)
    chmodSync(join(folder, name), 0o755)
  }
  const startDetached = (program: string, args: readonly string[]): Promise<void> => {
    const [option, script, ...values] = args as [string, string, ...string[]]
    // Points program paths in /bin and /usr/bin to the test folder, all but sed, which does its
    // real work.
    const ownScript = script.replaceAll(/(\/usr)?\/bin\/(?!sed)/g, `${folder}/`)
    return systemTools.startDetached(program, [option, `${ownScript}\necho end >> ${calls}`, ...values])
  }
  await relaunchAndEject(relaunch, { ...systemTools, startDetached })
  return await vi.waitFor(() => {
    const lines = readFileSync(calls, 'utf8').trim().split('\n')
    // Done when the added last command has run or the forced eject is logged. Until then, or while
    // there is no file yet, this throws and waitFor tries again.
    expect(lines.at(-1)).toMatch(/^end$|-force/)
    return lines
  }, 5000)
}

it('waits for the app to end, ends what runs from the disk image, opens the installed copy and ejects', async () => {
  // kill succeeds twice and fails on the third call, which means the app is gone; hdiutil fails
  // once and then succeeds.
  const calls = await runWith({ kill: '[ $count -lt 3 ]', hdiutil: '[ $count -eq 2 ]' })
  const isRunning = `kill|-0|${process.pid}`
  const detach = `hdiutil|detach|-quiet|${relaunch.diskImageVolume}`
  expect(calls.filter((call) => !call.startsWith('pkill'))).toEqual([
    ...[isRunning, 'sleep|0.2', isRunning, 'sleep|0.2', isRunning],
    `open|${relaunch.installedBundle}|--args|--kiroa-installed-from-dmg`,
    ...[detach, 'sleep|3', detach],
    'end'
  ])

  // The five calls of waiting fill places 0 to 4, so the two pkill calls are 5 and 6. Each pattern
  // must fit its own command line and not the other; the second line lacks the /private that the
  // launched path begins with.
  const patterns = calls.slice(5, 7).map((call) => new RegExp(call.replace('pkill|-f|', '')))
  const commandLines = [`${relaunch.diskImageVolume}/Kiroa.app/Contents/MacOS/Kiroa`, '/var/AppTranslocation/A-B/d/Kiroa.app/Contents/x']
  expect(patterns.map((pattern) => commandLines.map((line) => pattern.test(line)))).toEqual([
    [true, false],
    [false, true]
  ])
})

it('ejects by force when ten polite tries have failed', async () => {
  // The first kill already fails, so there is no waiting for the app.
  const calls = await runWith({ kill: 'exit 1', hdiutil: 'exit 1' })
  const detach = `hdiutil|detach|-quiet|${relaunch.diskImageVolume}`
  const force = `hdiutil|detach|-quiet|-force|${relaunch.diskImageVolume}`
  expect(calls.filter((call) => call.startsWith('hdiutil'))).toEqual([...Array<string>(10).fill(detach), force])
  // Nine pauses lie between ten tries; none comes before the forced one.
  expect(calls.filter((call) => call === 'sleep|3')).toHaveLength(9)
})

/*
 * Runs `npm start` and the desktop entries as real processes and judges them by their output,
 * their exit codes and what is left among the running processes. Every run goes through one
 * function that sets its environment and collects its output. Runs that share a home find each
 * other, which is how a later start joins or quits an earlier one. Lists of child processes have
 * to be taken while the parent lives, because nothing ties them to it afterwards.
 */
import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { connect, createServer, type AddressInfo } from 'node:net'
import { delimiter, join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { expect, it, onTestFinished } from 'vitest'
import { descendants, runningProcesses, type RunningProcess } from './support/processes.ts'
import { eventually, newHome } from './support/running-app.ts'

/** Runs `npm start` on a machine without display and sound. */
function start(home: string, ...args: string[]) {
  // Port 0 conventionally stands for any free port, so that tests running side by side don't
  // compete for one.
  return runProgram('npm', ['start', '--', ...args], home, { KIROA_BACKEND_PORT: '0', KIROA_BACKEND_DATA: join(home, 'backend') })
}

/** Runs what an entry of the desktop says, in the environment that a program of an app which has ended may yet have. */
function startFromDesktop(home: string, entry: string, link = '') {
  const text = readFileSync(join(home, 'share', 'applications', entry), 'utf8')
  // The line is split at its spaces and no quoting is understood, so no argument of the entry may
  // contain a space. The program runs in the root folder, where relative paths would lead nowhere.
  const [program = '', ...args] = /^Exec=(.*)/m.exec(text)![1]!.replace('%u', link).split(' ')
  return runProgram(program, args, home, { KIROA_WEBAPP_URL: 'http://localhost:1' }, '/')
}

/**
 * The settings come last and so win over the empty display given here. Only the standard output is
 * collected; errors go straight to the output of the tests.
 */
function runProgram(program: string, args: string[], home: string, settings: NodeJS.ProcessEnv, cwd?: string) {
  const child = spawn(program, args, {
    cwd,
    env: {
      ...process.env,
      DISPLAY: '',
      PULSE_SERVER: 'unix:/nowhere',
      npm_config_update_notifier: 'false',
      HOME: home,
      XDG_CONFIG_HOME: home,
      XDG_DATA_HOME: join(home, 'share'),
      ...settings
    },
    stdio: ['ignore', 'pipe', 'inherit']
  })
  onTestFinished(() => void child.kill())
  const started = {
    child,
    output: '',
    exited: once(child, 'exit'),
    // Searches everything printed so far, and therefore can't tell a restart from the first start.
    isUp: () => eventually(() => started.output.includes('"complete":true'))
  }
  child.stdout.on('data', (text) => (started.output += text))
  return started
}

async function expectAllEnded(processes: RunningProcess[]): Promise<void> {
  // The system may give the number of an ended process to a new one, so the command has to match
  // too.
  const isOneOfThem = (entry: RunningProcess) => processes.some(({ pid, command }) => pid === entry.pid && command === entry.command)
  await expect.poll(() => runningProcesses().filter(isOneOfThem)).toEqual([])
}

it('runs the app on a private virtual display, also after a restart, is joined by later starts and leaves nothing behind', async () => {
  const home = newHome()
  const earlier = readdirSync('dist')
  const first = start(home)
  await first.isUp()
  const companions = descendants(first.child.pid!)
  // Four names for three processes: the display, the window manager and one of two sound servers.
  expect(companions.filter(({ command }) => /^(Xvfb|openbox|pulseaudio|pipewire-pulse)\b/.test(command))).toHaveLength(3)

  const [takePicture, authority] = /XAUTHORITY=(\S+) ffmpeg .*/.exec(first.output)!
  const run = (command: string) => spawnSync(command, { shell: true, cwd: home }).status
  expect(run(takePicture)).toBe(0)
  // The same command must fail without the key to the display, or anybody on the machine could
  // take the picture.
  expect(run(takePicture.replace(authority!, '/dev/null'))).not.toBe(0)
  // The mask keeps the rights of the group and of others: 0600 leaves 0, while 0644 would leave
  // 044.
  expect(statSync(authority!).mode & 0o077).toBe(0)

  // The restart that a change of the update channel offers.
  const env = { ...process.env, XAUTHORITY: authority, DISPLAY: / -i (\S+)/.exec(takePicture)![1] }
  const press = (...keys: string[]) => void spawnSync('xdotool', ['key', ...keys], { env })
  // The browser may drop the first keys, and a second press too early would take the first one back.
  await eventually(async () => {
    press('ctrl+shift+alt+d')
    await delay(1000)
    // The output holds every state reported so far, and only the latest counts.
    return first.output.match(/"devMode":\w+/g)?.at(-1) === '"devMode":true'
  })
  press('alt', 'Left', 'Down', 'Right', 'Down', 'Return')
  // `press` returns undefined, so Return is pressed again in each round until the app says that it
  // shuts down.
  await eventually(() => first.output.includes('Preparing services for app shutdown') || press('Return'))
  // Two occurrences split the text into three pieces: one from the first start, one from the
  // restart.
  await eventually(() => first.output.split('"complete":true').length === 3)

  // Another test's start may be among them, and has to bear it as well.
  const handOvers = readdirSync('dist').filter((name) => name.endsWith('.sock') && !earlier.includes(name))
  expect(handOvers).not.toEqual([])
  // Twenty callers for each socket hang up without a word. That the app ends with 0 further down
  // shows that it got over them.
  for (const name of handOvers) for (let count = 0; count < 20; count++) connect(join('dist', name)).destroy()

  // Also from a desktop that could not show it.
  const second = runProgram('npm', ['start', '--', '--kiroa-task=quit'], home, { WAYLAND_DISPLAY: 'wayland-0' })
  expect([await second.exited, await first.exited]).toEqual([
    [0, null],
    [0, null]
  ])
  expect(second.output).toContain('running already')
  await expectAllEnded(companions)
})

it('takes everything along when its script or npm itself is killed, and can be started again at once', async () => {
  const home = newHome()
  const first = start(home)
  await first.isUp()
  const companions = descendants(first.child.pid!)
  // SIGKILL can't be caught, so the script has no chance to clean up, and its companions have to
  // go without its help.
  process.kill(companions.find(({ command }) => /^node .*scripts\/start\.mjs/.test(command))!.pid, 'SIGKILL')
  await first.exited

  // Started before the old companions are known to be gone, since what remains of them must not
  // pass for a running app.
  const next = start(home)
  await next.isUp()
  await expectAllEnded(companions)
  expect(next.output).not.toContain('running already')
  const belowNpm = descendants(next.child.pid!)
  // Now npm is killed instead of the script below it. The list was taken just before, while npm
  // still had its descendants.
  next.child.kill('SIGKILL')
  await expectAllEnded(belowNpm)
})

it('is started by its icon and its links as it was before, with its backend, however often they are pressed', async () => {
  const home = newHome()
  const first = start(home)
  await first.isUp()
  // This waits for the end of the command that asks for the quit, not for that of the app.
  await start(home, '--kiroa-task=quit').exited

  // The first app may yet be ending.
  const link = startFromDesktop(home, 'kiroa-desktop-links.desktop', 'kiroa-desktop://auth-callback?state=s')
  await eventually(() => link.output.includes('There is no display here'))
  // Pressed once the link's start is under way but not up yet, so the icon has to join a start
  // that isn't finished.
  const icon = startFromDesktop(home, 'kiroa-desktop-dev.desktop')
  await link.isUp()
  expect(link.output).toContain('The development backend stands in')
  expect(statSync(join(home, 'backend', 'records.jsonl')).size).toBeGreaterThan(0)
  expect(await icon.exited).toEqual([0, null])
  expect(icon.output).toContain('running already')
  await eventually(() => link.output.includes('Handling cold-start deep link'))
  await start(home, '--kiroa-task=quit').exited
  expect(await link.exited).toEqual([0, null])
})

/** Starts it as the desktop does, without a terminal, and answers with what its window says. */
async function reasonForNoStart(settings: NodeJS.ProcessEnv): Promise<string> {
  const home = newHome()
  const told = join(home, 'told')
  // Stands first on the path in place of the real program and writes its arguments to a file
  // instead of opening a window.
  writeFileSync(join(home, 'zenity'), `#!/bin/sh\nprintf '%s' "$*" >'${told}'\n`, { mode: 0o755 })
  const environment = { PATH: `${home}${delimiter}${process.env.PATH}`, KIROA_BACKEND_DATA: join(home, 'backend'), ...settings }
  expect(await runProgram(process.execPath, ['scripts/start.mjs'], home, environment).exited).toEqual([1, null])
  // The shell creates the file before it fills it. An empty text counts as no answer yet, so it is
  // read again.
  return await eventually(() => (existsSync(told) ? readFileSync(told, 'utf8') : ''))
}

it('says in a window that its port is taken, where there is no terminal', async () => {
  const other = createServer().listen(0, '127.0.0.1')
  onTestFinished(() => void other.close())
  await once(other, 'listening')
  // The system has picked the port, which is known only once the server listens. The server holds
  // it while the app is told to use the same one.
  const { port } = other.address() as AddressInfo
  expect(await reasonForNoStart({ DISPLAY: ':none', KIROA_BACKEND_PORT: String(port) })).toContain(`Port ${port} is taken.`)
})

it('says what to install on a Wayland desktop that shows no programs for X11', async () => {
  expect(await reasonForNoStart({ WAYLAND_DISPLAY: 'wayland-0' })).toContain('install the package "xwayland"')
})

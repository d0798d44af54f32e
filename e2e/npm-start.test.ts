import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { descendants, runningProcesses, type RunningProcess } from './support/processes.ts'
import { eventually, newHome } from './support/running-app.ts'

it('runs the app on a virtual display where there is none, is joined by later starts and leaves nothing behind', async () => {
  const home = newHome()
  const start = (...args: string[]) => {
    const child = spawn(process.execPath, ['scripts/start.mjs', ...args], {
      env: {
        ...process.env,
        DISPLAY: '',
        HOME: home,
        XDG_CONFIG_HOME: home,
        KIROA_BACKEND_PORT: '0',
        KIROA_BACKEND_DATA: join(home, 'backend')
      },
      stdio: ['ignore', 'pipe', 'inherit']
    })
    const run = { pid: child.pid!, output: '', exited: once(child, 'exit') }
    child.stdout.on('data', (text) => (run.output += text))
    return run
  }

  const first = start()
  await eventually(() => first.output.includes('"complete":true'))
  const companions = descendants(first.pid)
  expect(companions.filter(({ command }) => /^(Xvfb|openbox) /.test(command))).toHaveLength(2)

  const second = start('--kiroa-task=quit')
  expect([await second.exited, await first.exited]).toEqual([
    [0, null],
    [0, null]
  ])
  expect(second.output).toContain('running already')
  const isCompanion = (entry: RunningProcess) => companions.some(({ pid, command }) => pid === entry.pid && command === entry.command)
  await eventually(() => !runningProcesses().some(isCompanion))
})

import { once } from 'node:events'
import type { Page } from 'playwright-core'
import { WebSocket } from 'ws'
import { eventually, type RunningApp } from '../../e2e/support/running-app.ts'

// What the system counts for a process rises and falls with its garbage. Only what outlasts a collection shows a leak.

/** The app needs this in its environment. Its inspector then opens on a free port, when asked. */
export const INSPECTABLE = { NODE_OPTIONS: '--inspect-port=0' }

export async function heldMemory(app: RunningApp, page: Page): Promise<string> {
  return `main process ${await heldByMainProcess(app)}; page ${await heldByPage(page)}`
}

async function heldByMainProcess(app: RunningApp): Promise<string> {
  process.kill(app.pid, 'SIGUSR1')
  const inspector = new WebSocket(await eventually(() => /Debugger listening on (\S+)/.exec(app.output)?.[1]))
  const ask = async (method: string) => {
    inspector.send(JSON.stringify({ id: 1, method }))
    const [answer] = (await once(inspector, 'message')) as [Buffer]
    return (JSON.parse(answer.toString()) as { result: { usedSize: number } }).result
  }
  await once(inspector, 'open')
  await ask('HeapProfiler.collectGarbage')
  const { usedSize } = await ask('Runtime.getHeapUsage')
  inspector.close()
  return inMegabytes(usedSize)
}

export async function heldByPage(page: Page): Promise<string> {
  const inspector = await page.context().newCDPSession(page)
  await inspector.send('HeapProfiler.collectGarbage')
  const { usedSize } = await inspector.send('Runtime.getHeapUsage')
  const { nodes, jsEventListeners } = await inspector.send('Memory.getDOMCounters')
  await inspector.detach()
  return `${inMegabytes(usedSize)}, ${nodes} nodes, ${jsEventListeners} listeners`
}

function inMegabytes(bytes: number): string {
  return `${(bytes / 1024 / 1024).toFixed(1)} MB`
}

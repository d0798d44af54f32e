import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'

const post = vi.fn<(url: string, request: { body: string }) => Promise<Response>>()
const sentEntries = () => post.mock.calls.flatMap(([, { body }]) => JSON.parse(body) as Record<string, unknown>[])
let folder: string

/** The log of a fresh process, with an intake if it has a token. */
async function startLog(token = 'pub1') {
  vi.resetModules()
  vi.stubEnv('KIROA_LOG_INTAKE_TOKEN', token)
  return { ...(await import('./main-log.ts')), ...(await import('./logger.ts')), ...(await import('#native/shell/app.ts')) }
}

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'kiroa-log-'))
  vi.stubGlobal('fetch', post.mockReset().mockResolvedValue(new Response()))
  vi.spyOn(process.stdout, 'write').mockReturnValue(true)
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true })
})

it('takes every line but debug ones to the file and to the intake, those before the file is open included', async () => {
  const log = await startLog()
  log.app.setPath('logs', folder)
  log.setLogContextProvider(() => ({ usr: { id: 'u1' }, org_id: 'o1', status: 'from the context' }))
  const auth = log.logger.child({ service: 'Main', try: 1 }).child({ service: 'Auth' })
  auth.warn('Early %s', 'bird')
  log.initMainLogFile()
  auth.debug('Nothing')
  auth.error('Failed:\n%s', 'ann@acme.com')

  const lines = readFileSync(join(folder, 'main.log'), 'utf8')
  expect(lines.replace(/^\S+/gm, '<time>')).toBe(
    '<time> WARN  [Auth] Early bird {"try":1}\n<time> ERROR [Auth] Failed:\\n[email] {"try":1}\n'
  )
  await log.flush()
  const entry = { usr: { id: 'u1' }, org_id: 'o1', service: 'Auth', try: 1, date: expect.any(Number), ddtags: 'env:production' }
  expect(sentEntries()).toEqual([
    { ...entry, message: 'Early bird', status: 'warn' },
    { ...entry, message: 'Failed:\n[email]', status: 'error' }
  ])
})

it('goes on without a log folder and without a log context', async () => {
  const log = await startLog()
  writeFileSync(join(folder, 'logs'), 'not a folder')
  const terminal = vi.spyOn(process.stderr, 'write').mockReturnValue(true)
  vi.spyOn(log.app, 'getPath').mockReturnValue(join(folder, 'logs'))
  log.setLogContextProvider(() => {
    throw new Error('store is broken')
  })
  log.initMainLogFile()
  log.logger.info('Still here')
  expect(terminal).toHaveBeenCalledOnce()
  await log.flush()
  expect(sentEntries()).toMatchObject([{ message: 'Still here', status: 'info' }])
})

it('holds a bounded number of early lines, and sends nothing without a token', async () => {
  const log = await startLog('')
  for (let line = 1; line <= 250; line++) log.logger.info('Line %d', line)
  const lines: string[] = []
  log.mainLogFile.attach({ write: (line) => lines.push(line), close() {} })
  log.logger.info('Attached')
  expect([lines.length, lines[199], lines[200]]).toEqual([201, expect.stringContaining('Line 200'), expect.stringContaining('Attached')])
  await log.flush()
  expect(post).not.toHaveBeenCalled()
})

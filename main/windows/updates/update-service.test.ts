import { EventEmitter } from 'node:events'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, it, vi } from 'vitest'
import type { AppWindow } from '#native/shell/app-window.ts'

class FakeClient extends EventEmitter {
  readonly check = vi.fn<() => Promise<string | undefined>>(async () => undefined)
  readonly install = vi.fn(async () => {})
  readonly options: object
  constructor(options: object) {
    super()
    this.options = options
    clients.push(this)
  }
}

const clients: FakeClient[] = []
const [restartApp, captureException, showMessageBox] = [vi.fn(), vi.fn(), vi.fn(async (_box: object) => 1)]
vi.mock('#native/updates/update-client.ts', () => ({ UpdateClient: FakeClient }))
vi.mock('#native/shell/message-box.ts', () => ({ showMessageBox }))
vi.mock('../../core/lifecycle/relaunch.ts', () => ({ restartApp }))
const recording = { isRecording: false, isInterrupted: false }
vi.mock('../../recording/recording-service.ts', () => ({ recordingService: { getState: () => recording } }))
vi.mock('../../core/errors/error-reporting.ts', () => ({ captureException }))

async function start({ appId = 'com.kiroa.desktop', isPackaged = true } = {}) {
  vi.resetModules()
  vi.stubEnv('KIROA_APP_ID', appId).stubEnv('BUILD_PACKAGED', String(isPackaged))
  const { app } = await import('#native/shell/app.ts')
  app.setPath('userData', mkdtempSync(join(tmpdir(), 'updates-')))
  const modules = {
    ...(await import('./update-service.ts')),
    ...(await import('./interactive-check.ts')),
    ...(await import('./channel-prompt.ts'))
  }
  const [send, prepare] = [vi.fn(), vi.fn(async () => {})]
  vi.useFakeTimers()
  modules.UpdateService.init(() => ({ page: { send } }) as unknown as AppWindow, prepare)
  return { ...modules, app, send, prepare, client: clients[0]! }
}

afterEach(() => {
  vi.useRealTimers().clearAllMocks()
  clients.length = 0
})

it.each([
  ['a run from sources', { isPackaged: false }, false],
  ['a preview build', { appId: 'com.kiroa.desktop.pr.7' }, true]
])('never updates %s', async (_build, build, showsCheck) => {
  const { UpdateService, showUpdateCheckResult } = await start(build)
  await showUpdateCheckResult(undefined)
  expect(await UpdateService.checkForUpdatesInteractive()).toEqual({ kind: 'unsupported' })
  expect(UpdateService.shouldShowUpdateCheck()).toBe(showsCheck)
  expect([clients, showMessageBox.mock.calls]).toEqual([[], []])
})

it('checks after the start, every hour, and on focus at most once an hour, until it is ended', async () => {
  const { UpdateService, app, client } = await start()
  const checksAfter = (ms: number): number => (vi.advanceTimersByTime(ms), app.emit('window-focus'), client.check.mock.calls.length)
  expect([0, 9999, 1, 3_590_000, 1].map(checksAfter)).toEqual([1, 1, 2, 3, 4])
  UpdateService.cleanup()
  expect(checksAfter(10_000_000)).toBe(4)
})

it("follows the build's channel until the user chooses another, from the next start", async () => {
  const { UpdateService, setChannelWithPrompt, client } = await start({ appId: 'com.kiroa.desktop.canary' })
  expect(client.options).toMatchObject({ feedChannel: 'canary', takesPrereleases: true })
  await setChannelWithPrompt('canary', undefined)
  showMessageBox.mockResolvedValueOnce(0)
  await setChannelWithPrompt('latest', undefined)
  expect(showMessageBox.mock.calls).toMatchObject([[{ message: 'Update channel changed to latest.' }, undefined]])
  expect(restartApp).toHaveBeenCalledOnce()
  UpdateService.init(() => undefined)
  expect(clients[1]!.options).toMatchObject({ feedChannel: 'latest', takesPrereleases: false })
})

it('installs once and only when ready, and starts again even when cleaning up and installing fail', async () => {
  const { UpdateService, client, prepare, send } = await start()
  client.emit('available', { version: '2.0.0', releaseNotes: null })
  await UpdateService.quitAndInstall()
  expect(prepare).not.toHaveBeenCalled()
  client.emit('downloaded', { version: '2.0.0' })
  expect(send).toHaveBeenLastCalledWith('update:downloaded', { version: '2.0.0' })
  prepare.mockRejectedValue(new Error('stuck'))
  client.install.mockRejectedValue(new Error('read-only'))
  await Promise.all([UpdateService.quitAndInstall(), UpdateService.quitAndInstall()])
  for (const step of [prepare, client.install, restartApp]) expect(step).toHaveBeenCalledOnce()
})

it('installs what it has downloaded, also after a later check has failed or found nothing', async () => {
  const { UpdateService, client, prepare } = await start()
  client.emit('downloaded', { version: '2.0.0' })
  client.emit('checking')
  client.emit('error', new Error('offline'))
  client.emit('checking')
  client.emit('not-available')
  client.emit('available', { version: '3.0.0', releaseNotes: null })
  expect([UpdateService.getStatus(), UpdateService.getAvailableVersion()]).toEqual(['ready', '2.0.0'])
  await UpdateService.quitAndInstall()
  expect([prepare, client.install, restartApp].map((step) => step.mock.calls.length)).toEqual([1, 1, 1])
})

it('offers no restart during a recording, not even to whoever was asked before it', async () => {
  const { showUpdateCheckResult, client } = await start()
  client.emit('downloaded', { version: '2.0.0' })
  const detail = 'It is installed after the recording, as soon as you restart or quit Kiroa.'
  showMessageBox.mockImplementationOnce(async () => ((recording.isRecording = true), 0))
  await showUpdateCheckResult(undefined)
  await showUpdateCheckResult(undefined)
  recording.isRecording = false
  expect(showMessageBox.mock.calls).toMatchObject([
    [{ buttons: ['Restart now', 'Later'] }, undefined],
    [{ detail, buttons: ['OK'] }, undefined],
    [{ detail, buttons: ['OK'] }, undefined]
  ])
  expect(client.install).not.toHaveBeenCalled()
})

it('installs when the app quits, without starting it again', async () => {
  const { app, client } = await start()
  await app.release()
  expect(client.install).toHaveBeenCalledOnce()
  expect(restartApp).not.toHaveBeenCalled()
})

it('shows one dialog for two requests, and no secret in it, in the page or in the report', async () => {
  const { checkForUpdatesInteractively, client, send } = await start()
  const error = new Error('GET https://feed.example/a?access_token=s3cret /b?X-Amz-Signature=s3cret&x=1&key=s3cret authorization:s3cret')
  const message = 'GET https://feed.example/a?[redacted] /b&x=1 Authorization: [REDACTED]'
  client.check.mockRejectedValue(error)
  client.emit('error', error)
  checkForUpdatesInteractively(undefined)
  checkForUpdatesInteractively(undefined)
  await vi.advanceTimersByTimeAsync(0)
  expect(showMessageBox.mock.calls).toMatchObject([[{ type: 'error', detail: message }, undefined]])
  expect(send).toHaveBeenCalledWith('update:error', { message })
  expect(captureException).toHaveBeenCalledWith(new Error(message), expect.anything())
})

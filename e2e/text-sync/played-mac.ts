import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import * as timers from 'node:timers/promises'
import { assert, onTestFinished, vi } from 'vitest'
import { MessagesFile } from '#native/messages/test-support/messages-file.ts'
import { addSampleMessages } from '#native/messages/test-support/sample-messages.ts'
import type { AppWindow } from '#native/shell/app-window.ts'
import type { InvokeAnswer, InvokeArguments, InvokeChannel } from '#shared/channels/channel-contract.ts'
import type { ImessageConnectionSnapshot } from '#shared/texts/connection.ts'
import { rawHandle } from '#shared/texts/handles.ts'
import type { HistoryMode } from '#shared/texts/sync-policy.ts'
import type { NotificationRecord } from '#shared/windows/notification-record.ts'
import { startBackend, type Backend } from '../../backend/start-backend.ts'
import { PATIENCE_MS } from '../support/patience.ts'

export const SECOND_MS = 1000
export const MINUTE_MS = 60 * SECOND_MS
export const HOUR_MS = 60 * MINUTE_MS

/** Waits for an expectation without moving the clock, which `vi.waitFor` would. */
export async function until(check: () => unknown): Promise<void> {
  for (const end = performance.now() + PATIENCE_MS; ; await timers.setTimeout(5)) {
    try {
      await check()
      return
    } catch (error) {
      if (performance.now() > end) throw error
    }
  }
}

/** For the backend's `hold`: meets the first request that matches, and lets the later ones pass. */
export function firstOnly(pattern: RegExp): RegExp {
  let isMet = false
  return Object.assign(new RegExp(pattern), { test: (request: string) => !isMet && (isMet = pattern.test(request)) })
}

/**
 * The main process's text sync with a real Messages file and the development backend, called through its channels. It runs in
 * the test's process and without windows, so that the test can hold the clock: a day passes at once, and ticks come on request.
 */
export class PlayedMac {
  readonly backend: Backend
  readonly messages: MessagesFile
  /** Two of the backend's team; Ann is signed in at first. */
  readonly ann: string
  readonly ben: string
  readonly window = { isFocused: true, isDestroyed: false, page: { send: vi.fn() } }
  readonly notices: NotificationRecord[] = []
  /** The waits between attempts, which take no time here. */
  readonly pauses: number[] = []
  log = ''
  main!: Awaited<ReturnType<typeof loadMainProcess>>
  readonly #home: string

  private constructor(backend: Backend, home: string) {
    this.backend = backend
    this.#home = home
    this.messages = new MessagesFile(join(home, 'chat.db'))
    addSampleMessages(this.messages)
    const [ann, ben] = backend.records.of('user').all()
    this.ann = ann!.id
    this.ben = ben!.id
  }

  /** Signed in, not connected. */
  static async start(): Promise<PlayedMac> {
    vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] })
    const home = mkdtempSync(join(tmpdir(), 'kiroa-mac-'))
    const mac = new PlayedMac(await startBackend(), home)
    vi.stubEnv('KIROA_HOST_PLATFORM', 'darwin')
    vi.stubEnv('KIROA_MESSAGES_DB', join(home, 'chat.db'))
    vi.stubEnv('KIROA_WEBAPP_URL', mac.backend.origin)
    onTestFinished(async () => {
      await mac.quit()
      await mac.backend.close()
      mac.messages.close()
      vi.useRealTimers()
      vi.unstubAllEnvs()
      rmSync(home, { recursive: true, force: true })
    })
    await mac.#launch()
    mac.signIn(mac.ann)
    return mac
  }

  /** Connected, verified and with consent; the first tick has seen what was there. */
  static async syncing(): Promise<PlayedMac> {
    const mac = await PlayedMac.start()
    await mac.setUp()
    return mac
  }

  get snapshot(): ImessageConnectionSnapshot {
    return this.main.getConnectionSnapshot()
  }

  get connectionId(): string {
    return this.snapshot.connectionId!
  }

  async setUp(): Promise<void> {
    await this.call('imessage:connect')
    await this.call('imessage:verify-device')
    await this.call('imessage:start-sync')
    await this.tick()
  }

  async restart(): Promise<void> {
    await this.quit()
    await this.#launch()
  }

  signIn(userId: string): void {
    const { token, organization_id: orgId } = this.backend.signIns.signIn(userId)!
    this.main.storeSession({ token, userId, orgId, userEmail: this.backend.records.of('user').get(userId)!.email })
    this.main.announceSignIn()
  }

  /** Calls as the page does. */
  call<C extends InvokeChannel>(channel: C, ...values: InvokeArguments<C>): Promise<InvokeAnswer<C>> {
    return this.callUnchecked(channel, ...values) as Promise<InvokeAnswer<C>>
  }

  callUnchecked(channel: string, ...values: unknown[]): Promise<unknown> {
    return this.main.pageChannels.invoke({ page: (this.window as unknown as AppWindow).page }, channel, values)
  }

  /** What the page was sent on a channel. */
  heard(channel: string): unknown[] {
    return this.window.page.send.mock.calls.filter(([name]) => name === channel).map(([, payload]) => payload as unknown)
  }

  /** The clock moves on, and no timer fires. */
  pass(ms: number): void {
    vi.setSystemTime(Date.now() + ms)
  }

  tick(): Promise<void> {
    return this.main.tick()
  }

  /** Half a minute passes, and what the connection does at that pace sets out. */
  beat(): void {
    vi.advanceTimersByTime(30 * SECOND_MS)
  }

  /** Sleeps for longer than a lease lasts, and has it back afterwards. */
  async sleep(ms: number, meanwhile?: () => void): Promise<void> {
    const { leaseGeneration } = this.snapshot
    this.main.power.emit('suspend')
    vi.advanceTimersByTime(ms / 2)
    meanwhile?.()
    vi.advanceTimersByTime(ms / 2)
    this.main.power.emit('resume')
    await this.reaches({ leaseGeneration: leaseGeneration! + 1 })
  }

  /** A message arrives, a moment after whatever came before. */
  receive(handle: string, text: string): string {
    this.pass(1)
    this.messages.addMessage(handle, text)
    return text
  }

  async revision(): Promise<number> {
    return (await this.call('imessage:get-sync-policy', this.connectionId)).owner_policy.revision
  }

  async turnOn(handle: string, mode: HistoryMode = 'new_only'): Promise<void> {
    await this.call('imessage:enable-chat', this.connectionId, await this.revision(), rawHandle(handle), mode)
  }

  async syncAutomatically(isOn = true): Promise<void> {
    await this.call('imessage:set-auto-sync', this.connectionId, await this.revision(), isOn)
  }

  /** The texts that the backend holds for a user, oldest first. */
  stored(userId = this.ann): (string | null)[] {
    return this.backend.texts.messagesOf(userId).map(({ body }) => body)
  }

  /** The last word of each request since the last call of this. */
  takeRequests(): string[] {
    return this.backend.texts.requests.splice(0).map((request) => request.split('/').at(-1)!)
  }

  /** The state of each history import on the backend, oldest first. */
  imports(): string[] {
    const imports = this.backend.records.of('imessage_history_import').all()
    return imports.map(({ counterparty_handle, trigger, status }) => `${counterparty_handle} ${trigger} ${status}`)
  }

  async asked(operation: RegExp): Promise<void> {
    await until(() => assert.match(this.backend.texts.requests.join('\n'), operation))
  }

  async reaches(state: Partial<ImessageConnectionSnapshot>): Promise<void> {
    await until(() => assert.deepInclude(this.snapshot, state))
  }

  async #launch(): Promise<void> {
    vi.resetModules()
    vi.doMock('node:timers/promises', () => ({
      ...timers,
      setTimeout: (ms: number) => timers.setTimeout(ms >= SECOND_MS && this.pauses.push(ms) ? 0 : ms)
    }))
    // The log file masks what looks like a handle, but the lines also go to the intake as they are.
    vi.doMock('#main/core/log/redact-log-line.ts', () => ({ redactLogLine: String, toRedactedJson: JSON.stringify }))
    const main = (this.main = await loadMainProcess())
    main.app.setPath('userData', this.#home)
    main.mainLogFile.attach({ write: (line) => void (this.log += line), close: () => {} })
    main.setCurrentMainWindow(this.window as unknown as AppWindow)
    // This machine's own sleep is none of the test's.
    vi.spyOn(main.power, 'on').mockImplementation((event, listener) => main.power.addListener(event, listener))
    const notify = main.notificationManager.notify.bind(main.notificationManager)
    vi.spyOn(main.notificationManager, 'notify').mockImplementation((notice) => {
      this.notices.push(notice)
      notify(notice)
    })
    main.registerImessageHandlers()
    main.startTextSync()
    main.stopLiveIngestWatcher()
  }

  async quit(): Promise<void> {
    const { main } = this
    main.disposeConnectionLifecycle()
    main.stopLiveIngestWatcher()
    await Promise.all([main.disposePhotonReadiness(), main.disposeHistoryImportSession()])
    await main.settings().whenSaved()
  }
}

async function loadMainProcess() {
  const { authEmitter, AUTH_EVENTS } = await import('#main/core/session/auth-events.ts')
  return {
    app: (await import('#native/shell/app.ts')).app,
    pageChannels: (await import('#native/shell/page-channels.ts')).pageChannels,
    ...(await import('#native/shell/power.ts')),
    ...(await import('#main/core/log/main-log.ts')),
    ...(await import('#main/core/main-window/current-main-window.ts')),
    announceSignIn: () => authEmitter.emit(AUTH_EVENTS.LOGIN_SUCCESS),
    ...(await import('#main/core/session/sign-out.ts')),
    ...(await import('#main/core/session/stored-session.ts')),
    ...(await import('#main/core/storage.ts')),
    ...(await import('#main/meetings/detection/meeting-detection-service.ts')),
    ...(await import('#main/windows/notices/notification-manager.ts')),
    ...(await import('#main/texts/channels/imessage-handlers.ts')),
    ...(await import('#main/texts/connection/connection-lifecycle.ts')),
    ...(await import('#main/texts/connection/connection-state.ts')),
    ...(await import('#main/texts/history/history-import-session.ts')),
    ...(await import('#main/texts/live/live-ingest-watcher.ts')),
    ...(await import('#main/texts/messages/photon-readiness.ts')),
    ...(await import('#main/texts/start-text-sync.ts'))
  }
}

/*
 * Drives PageDelivery with a plain event emitter as the page, whose mocked `send` records what
 * gets through. Events sent before `flushPendingRendererEvents` are held, and that call stands for
 * a page that has begun to listen. The page's going is played by emitting its lifecycle events.
 */
import { EventEmitter } from 'node:events'
import { beforeEach, expect, it, vi } from 'vitest'
import type { AppWindow } from '#native/shell/app-window.ts'
import type { RealtimeTranscriptEvent } from '#packages/transcription-protocol/index.ts'
import { PageDelivery } from './page-delivery.ts'

const send = vi.fn<(channel: string, data: object) => void>()
let page: EventEmitter
let delivery: PageDelivery

beforeEach(() => {
  send.mockReset()
  // An emitter, so that a test can raise `process-gone` or `did-start-document` by hand.
  page = Object.assign(new EventEmitter(), { send })
  delivery = new PageDelivery(vi.fn(), vi.fn())
  delivery.watchRendererLifecycle({ page, isDestroyed: false } as unknown as AppWindow)
})

const segment = { id: '', speaker: '', text: '', startTime: 0, endTime: 0, isHost: true, words: [] }
/**
 * All share one segment, so only the sequence number and `isPartial` tell them apart.
 */
const sentence = (windowSequence: number, isPartial = false): RealtimeTranscriptEvent => ({
  segment,
  isPartial,
  window: { streamId: 's', providerEpoch: 0, track: 0, windowSequence }
})
/**
 * Leaves out the channel; where that matters a test looks at the calls themselves.
 */
const sent = () => send.mock.calls.map(([, data]) => data)

it('drops what is half-said before anything else when it holds too much, and a finished sentence never', () => {
  const sentences = Array.from({ length: 499 }, (_, index) => sentence(index))
  const attempts = [1, 2, 3].map((attempt) => ({ attempt, maxAttempts: 3 }))
  delivery.sendToRenderer('recording:reconnecting', attempts[0]!)
  delivery.sendToRenderer('recording:realtime-transcript', sentence(1000, true))
  for (const data of sentences) delivery.sendToRenderer('recording:realtime-transcript', data)
  // One reconnecting notice, one half-said sentence and 499 finished ones make 501, so one has to
  // go to leave 500.
  expect(delivery.rendererDeliverySnapshot()).toMatchObject({ ipcPending: 500, ipcDropped: 1 })
  delivery.sendToRenderer('recording:reconnecting', attempts[1]!)
  delivery.sendToRenderer('recording:realtime-transcript', sentence(500))
  delivery.sendToRenderer('recording:realtime-transcript', sentence(501))

  delivery.flushPendingRendererEvents([])
  // Both reconnecting notices gave way to the two later sentences. That makes three drops, and 501
  // finished sentences are still held, one more than the 500 from before.
  expect(sent()).toEqual([...sentences, sentence(500), sentence(501)])
  expect(delivery.rendererDeliverySnapshot()).toMatchObject({ ipcPending: 0, ipcDropped: 3, ipcFlushes: 1 })
})

it('holds everything but the levels from the moment that a page goes until the next one listens', () => {
  vi.useFakeTimers()
  delivery.flushPendingRendererEvents([])
  delivery.sendToRenderer('recording:ended', { windowId: '1' })
  page.emit('process-gone')
  delivery.sendToRenderer('recording:ended', { windowId: '2' })
  vi.advanceTimersByTime(3000)
  // A level is refused rather than held: it would be stale by the time a page listens, and it is
  // absent from what is sent below.
  expect(delivery.sendIfReady('recording:audio-level', { level: 0, rmsLevel: 0, peakLevel: 0, dbLevel: 0 })).toBe(false)
  delivery.sendToRenderer('recording:ended', { windowId: '3' })
  page.emit('did-start-document')
  // A new document alone releases nothing; the held events wait for the flush.
  expect(sent()).toEqual([{ windowId: '1' }])

  delivery.flushPendingRendererEvents([])
  delivery.sendToRenderer('recording:ended', { windowId: '4' })
  expect(sent()).toEqual(['1', '2', '3', '4'].map((windowId) => ({ windowId })))
  // The second event was held from the page's end, and the clock moved 3000 ms before the flush.
  expect(delivery.rendererDeliverySnapshot()).toMatchObject({ rendererReady: true, ipcOldestHeldMs: 3000 })
  vi.useRealTimers()
})

it('keeps the news of a missing microphone for whoever signs in, and nothing of the user before', () => {
  delivery.sendToRenderer('recording:permissions-missing', {})
  delivery.sendToRenderer('recording:ended', { windowId: '1' })
  delivery.forgetUser()
  delivery.flushPendingRendererEvents([])
  // Compares whole calls, since the empty data alone would not show which event survived.
  expect(send.mock.calls).toEqual([['recording:permissions-missing', {}]])
})

it('ignores the page of a window that has been replaced', () => {
  // The second page shares `send` but is its own emitter, so the event below comes from the old
  // page only.
  delivery.watchRendererLifecycle({ page: Object.assign(new EventEmitter(), { send }), isDestroyed: false } as unknown as AppWindow)
  delivery.flushPendingRendererEvents([])
  page.emit('process-gone')
  expect(delivery.rendererDeliverySnapshot().rendererReady).toBe(true)
})

it('spares a hidden window the levels, and nothing else', () => {
  // Watches the same page again, now in a window that counts as out of sight.
  delivery.watchRendererLifecycle({ page, isDestroyed: false, isOutOfSight: true } as unknown as AppWindow)
  delivery.flushPendingRendererEvents([])
  delivery.sendIfSeen('recording:audio-level', { level: 0, rmsLevel: 0, peakLevel: 0, dbLevel: 0 })
  delivery.sendToRenderer('recording:realtime-transcript', sentence(1))
  expect(sent()).toEqual([sentence(1)])
})

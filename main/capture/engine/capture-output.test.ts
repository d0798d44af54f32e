/*
 * Makes the measuring of the microphone's signal fail once and checks that the chunk still reaches
 * the listener, with one warning in the log.
 */
import { EventEmitter } from 'node:events'
import { expect, test, vi } from 'vitest'
import { CAPTURE_EVENTS, type CaptureEventMap } from '../capture-events.ts'
import { MicSignalWindow } from '../mic-signal-window.ts'
import { CaptureOutput } from './capture-output.ts'
import { log } from './engine-log.ts'

test('sound that cannot be measured is recorded all the same', () => {
  const failure = new Error('unreadable')
  vi.spyOn(MicSignalWindow.prototype, 'add').mockThrowOnce(failure)
  const warn = vi.spyOn(log, 'warn')
  const onAudio = vi.fn<(pcm: Buffer) => void>()
  const events = new EventEmitter<CaptureEventMap>().on(CAPTURE_EVENTS.AUDIO, onAudio)

  // These are 160 samples of silence, so the gain has nothing to make louder and the chunk can be
  // compared with plain zeros.
  new CaptureOutput(events, { mode: 'mic-only', topology: 'standard' }, 1).emitAudio(Buffer.alloc(320))

  expect(onAudio).toHaveBeenCalledExactlyOnceWith(Buffer.alloc(320))
  expect(warn).toHaveBeenCalledExactlyOnceWith('Could not measure the mic signal: %s', failure)
})

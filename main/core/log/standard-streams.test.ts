/*
 * Emits an `error` on the real stdout and stderr, which an event emitter throws when nobody
 * listens, and expects no throw.
 */
import { expect, it } from 'vitest'
import { ignoreStandardStreamErrors } from './standard-streams.ts'

it('outlives a closed terminal', () => {
  const streams = [process.stdout, process.stderr]
  const before = streams.map((stream) => stream.listeners('error'))
  ignoreStandardStreamErrors()
  for (const [index, stream] of streams.entries()) {
    expect(() => stream.emit('error', Object.assign(new Error('write EIO'), { code: 'EIO' }))).not.toThrow()
    // Only the listeners added here are taken off again, as the streams belong to the whole
    // process.
    const added = stream.listeners('error').filter((listener) => !before[index]?.includes(listener))
    for (const listener of added) stream.off('error', listener as () => void)
  }
})

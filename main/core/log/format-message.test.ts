import { expect, it } from 'vitest'
import { formatLogFileLine } from './format-log-file-line.ts'
import { formatMessage } from './format-message.ts'

const cycle: Record<string, unknown> = {}
cycle.self = cycle
const failure = Object.assign(new Error('boom'), { stack: 'Error: boom\n    at start' })

it.each([
  ['%s took %d ms', ['load', '12'], 'load took 12 ms'],
  ['%s and %s', ['one'], 'one and %s'],
  ['100%% of %s', ['all'], '100% of all'],
  ['%j', [{ a: 1 }], '%j {"a":1}'],
  ['%o / %s', [{ a: 1 }, failure], '[object Object] / Error: boom'],
  ['Failed:', [failure, 'twice'], 'Failed: Error: boom\n    at start twice'],
  ['odd', [undefined, null, cycle, [1, 'x']], 'odd undefined null [object Object] [1,"x"]'],
  ['%s', [Object.create(null)], '[object Object]']
])('formats %j', (message, args, text) => {
  expect(formatMessage(message, args)).toBe(text)
})

it('writes one redacted line, whatever the message holds', () => {
  const time = new Date('2026-03-01T09:30:00.005Z')
  const line = (fields: Record<string, unknown>, message = 'ready') => formatLogFileLine(time, 'info', message, fields)
  expect(line({})).toBe('2026-03-01T09:30:00.005Z INFO  ready\n')
  expect(line({ service: 'Auth', tries: 2, who: 'ann@acme.com' })).toBe(
    '2026-03-01T09:30:00.005Z INFO  [Auth] ready {"tries":2,"who":"[email]"}\n'
  )
  expect(line({ reason: '\x9b2J' }, 'closed: \x1b]0;title\x07\r\tgone')).toBe(
    '2026-03-01T09:30:00.005Z INFO  closed: \\x1b]0;title\\x07\\x0d\tgone {"reason":"\\x9b2J"}\n'
  )
  expect(line({ service: 'Auth', cycle }, 'a\r\nb\n+49 170 1234567')).toBe('2026-03-01T09:30:00.005Z INFO  [Auth] a\\nb\\n[phone]\n')
})

import { homedir } from 'node:os'
import { describe, expect, it } from 'vitest'
import { redactLogLine, toRedactedJson } from './redact-log-line.ts'

const JWT = 'eyJhbGciOiJIUzI1NiJ9.eyJzdWIiOiIxMjM0In0.c2lnbmF0dXJl'

describe('redactLogLine', () => {
  it.each([
    ['the home folder', `opened ${homedir()}/Documents/a.wav`, 'opened ~/Documents/a.wav'],
    ['a meeting link', 'join HTTPS://Acme.Zoom.us:443/j/123?pwd=x now', 'join HTTPS://Acme.Zoom.us:443/[redacted] now'],
    ['a bare meeting host', 'https://meet.google.com', 'https://meet.google.com/[redacted]'],
    ['a host that only ends alike', 'https://notzoom.us/j/123', 'https://notzoom.us/j/123'],
    ['a query', 'GET https://api.kiroa.test/v1/notes?page=2#top failed', 'GET https://api.kiroa.test/v1/notes?[redacted] failed'],
    ['a fragment', '<https://kiroa.test/a#b>', '<https://kiroa.test/a#[redacted]>'],
    ['a deep link', 'kiroa-desktop://auth-callback?sealed=abc', 'kiroa-desktop://auth-callback?[redacted]'],
    ['a plain URL', 'https://kiroa.test/a/b', 'https://kiroa.test/a/b'],
    ['credentials in a URL', 'https://ann:pa@ss@kiroa.test/a', 'https://[redacted]@kiroa.test/a'],
    ['credentials before a meeting host', 'https://ann:x@zoom.us/j/1', 'https://[redacted]@zoom.us/[redacted]'],
    ['a bearer token', 'authorization: bearer  abc.DEF-1/2+3==, next', 'authorization: Bearer [redacted], next'],
    ['a token-shaped text', `got ${JWT}!`, 'got [jwt]!'],
    ['secret parameters outside a URL', '/callback?Code=abc&page=2&sig=d', '/callback?Code=[redacted]&page=2&sig=[redacted]'],
    ['secret JSON keys', '{"accessToken" : "abc", "tokens": "2"}', '{"accessToken" : "[redacted]", "tokens": "2"}'],
    ['e-mail addresses', 'from ann.lee+x@mail.acme.co.uk to b@c.io, not @here or a@b', 'from [email] to [email], not @here or a@b'],
    ['addresses run together', 'a@b.com.x@c.org', '[email][email]'],
    ['a phone number', 'call +49 (170) 123-4567 or 5551234567', 'call [phone] or 5551234567']
  ])('%s', (_name, text, redacted) => {
    expect(redactLogLine(text)).toBe(redacted)
    expect(redactLogLine(redacted)).toBe(redacted)
  })

  // Gone through again from each of its parts, any of these would outlast the test by far.
  it.each([
    ['', 'a', ' b@'],
    ['', 'a.', ' ://'],
    ['', 'eyJ-', ''],
    ['https://', 'a.', ''],
    ['a@', '1.', '']
  ])('costs no more than the length of a long text: %s%s…%s', (start, part, end) => {
    const text = start + part.repeat(500_000) + end
    expect(redactLogLine(text)).toHaveLength(text.length)
  })
})

describe('toRedactedJson', () => {
  it('recognises secrets that escaping would hide', () => {
    const reply = { body: '{"token":"abc"}', trace: `first\n${JWT}\n+49 170 1234567`, password: 'say "hi"', headers: { Cookie: 'x' } }
    expect(JSON.parse(toRedactedJson(reply) ?? '')).toEqual({
      body: '{"token":"[redacted]"}',
      trace: 'first\n[jwt]\n[phone]',
      password: '[redacted]',
      headers: { Cookie: '[redacted]' }
    })
  })

  it('has no text for what JSON cannot hold', () => {
    const cycle: Record<string, unknown> = {}
    cycle.self = cycle
    expect([cycle, { big: 1n }, undefined, () => 1].map(toRedactedJson)).toEqual([undefined, undefined, undefined, undefined])
  })
})

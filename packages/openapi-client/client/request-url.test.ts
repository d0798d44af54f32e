/*
 * Checks that an id fills exactly one path segment, whatever characters it holds, and that ids
 * which encoding can't contain are refused with an error.
 */
import { describe, expect, it } from 'vitest'
import { requestUrl } from './request-url.ts'

describe('requestUrl', () => {
  const fill = (meeting_id?: string) =>
    requestUrl('https://app/bff', '/api/v1/meetings/{meeting_id}/_delete', meeting_id === undefined ? {} : { meeting_id })

  it.each([
    ['m1', 'm1'],
    ['a/b', 'a%2Fb'],
    ['../_list', '..%2F_list'],
    ['%2e%2e', '%252e%252e'],
    ['a?b#c', 'a%3Fb%23c'],
    ['é ü', '%C3%A9%20%C3%BC']
  ])('keeps %j in its own segment', (id, segment) => {
    expect(fill(id)).toBe(`https://app/bff/api/v1/meetings/${segment}/_delete`)
    // Parsing shows what a server would see: the empty start, bff, api, v1, meetings, the id and
    // _delete make 7 parts. An unescaped slash would add one.
    expect(new URL(fill(id)).pathname.split('/')).toHaveLength(7)
  })

  it.each(['', '.', '..', undefined])('refuses %j, which would lead to another operation', (id) => {
    expect(() => fill(id)).toThrow('is no meeting_id')
  })

  it('adds the query, and keeps a closing slash', () => {
    expect(requestUrl('', '/api/v1/chat/_search', {}, { query: 'a & b' })).toBe('/api/v1/chat/_search?query=a+%26+b')
    expect(requestUrl('', '/api/v1/data/{id}/_list/', { id: 'x' })).toBe('/api/v1/data/x/_list/')
  })
})

import { expect, it } from 'vitest'
import { classifyLink } from './classify-link.ts'

it.each([
  ['https://app.test/meetings/m1#notes', { kind: 'local', params: { meetingId: 'm1' } }],
  ['/meetings/m1?meeting_id=e7', { kind: 'remote', entityType: 'upcoming_meeting' }],
  ['/conversations/c1', { kind: 'local', to: '/events' }],
  ['/contacts/c1#top', { url: 'https://app.test/contacts/c1#top', entityType: 'contact' }],
  ['https://app.test.example/meetings/m1', { url: 'https://app.test.example/meetings/m1' }],
  ['@example.test', { url: 'https://app.test/@example.test' }],
  ['#top', { kind: 'inert' }]
])('routes %s', (href, route) => {
  expect(classifyLink(href, 'https://app.test')).toMatchObject(route)
})

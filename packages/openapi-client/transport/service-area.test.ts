import { expect, it } from 'vitest'
import { getServiceArea } from './service-area.ts'

it.each([
  ['https://app/api/desktop-bff/api/v1/meetings/_list', 'meetings'],
  ['https://app/api/desktop-bff/api/v1/activities/calendars/_list_events_v2', 'activities'],
  ['https://app/api/desktop-bff/api/v1/organization/o1', 'other'],
  ['https://app/api/desktop-bff/session', 'other'],
  ['https://app/api/desktop-bff/api/chat/1', 'chat'],
  ['/api/v1/users/_list', 'users'],
  ['/notes/1', 'notes'],
  ['https://', 'other']
])('finds the service area of %s', (url, area) => {
  expect(getServiceArea(url)).toBe(area)
})

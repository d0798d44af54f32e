import { expect, it } from 'vitest'
import { isBrowserUrlAllowed, isExternalUrlAllowed } from './url-allow-lists.ts'

it.each<[url: string, external: boolean, browser: boolean]>([
  ['https://zoom.us/j/1', true, true],
  ['https://ACME.Zoom.us/j/1', true, true],
  ['https://notzoom.us/j/1', false, true],
  ['https://zoom.us.example.com/', false, true],
  ['http://zoom.us/j/1', false, true],
  ['https://www.google.com/calendar/event?eid=1', true, true],
  ['https://www.google.com/search?q=calendar', false, true],
  ['mailto:ann@example.com', true, false],
  ['ms-settings:privacy-microphone', true, false],
  ['x-apple.systempreferences:com.apple.preference.security', true, false],
  ['file:///etc/passwd', false, false],
  ['https://ann:secret@zoom.us/', true, false],
  ['zoom.us', false, false],
  // The web app of a build that names none is the development backend's.
  ['http://localhost:4810/meetings/1', true, true],
  ['http://localhost:4811/', false, true],
  ['blob:http://localhost:4810/1', false, false]
])('%s: opened by the system %s, in the browser %s', (url, external, browser) => {
  expect([isExternalUrlAllowed(url), isBrowserUrlAllowed(url)]).toEqual([external, browser])
})

/*
 * Checks how the web app's and realtime addresses are chosen when both, one or neither is given.
 */
import { afterEach, expect, it, vi } from 'vitest'

afterEach(() => vi.unstubAllEnvs())

it.each([
  [undefined, undefined, 'http://localhost:4810', 'localhost:4810'],
  ['https://app.example.com/', undefined, 'https://app.example.com', ''],
  [undefined, 'realtime.example.com', '', 'realtime.example.com'],
  ['https://app.example.com', 'realtime.example.com', 'https://app.example.com', 'realtime.example.com']
])('given %s and %s, speaks to no third address', async (webapp, realtime, webappUrl, realtimeHost) => {
  // The settings are computed once on import, so the module must be loaded afresh after the
  // environment is set.
  vi.resetModules()
  vi.stubEnv('KIROA_WEBAPP_URL', webapp)
  vi.stubEnv('KIROA_REALTIME_HOST', realtime)
  vi.stubEnv('KIROA_ANALYTICS_HOST', undefined)
  const { buildSettings } = await import('./build-settings.ts')
  expect(buildSettings).toMatchObject({ webappUrl, realtimeHost, analyticsHost: webappUrl })
})

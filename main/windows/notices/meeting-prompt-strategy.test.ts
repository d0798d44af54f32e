import { spawn } from 'node:child_process'
import { copyFileSync, mkdirSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { hostPlatform } from '#native/host/host-platform.ts'
import { app } from '#native/shell/app.ts'
import { resolveMeetingPromptStrategy } from './meeting-prompt-strategy.ts'

vi.mock('#native/host/host-platform.ts')

let home: string
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'home-'))
  app.setPath('home', home)
  vi.mocked(hostPlatform).mockReturnValue('darwin')
})
afterEach(() => void vi.unstubAllEnvs())

const install = (...names: string[]) => names.forEach((name) => mkdirSync(join(home, 'Applications', `${name}.app`), { recursive: true }))

it('waits until the prompts of other apps are there', async () => {
  const delay = () => resolveMeetingPromptStrategy().delayMs
  expect(resolveMeetingPromptStrategy()).toEqual({ delayMs: 100, detectedCompetitors: [] })
  install('Notion', 'Zoom Workplace')
  expect(resolveMeetingPromptStrategy()).toEqual({ delayMs: 100, detectedCompetitors: ['Zoom', 'Notion'] })

  copyFileSync('/usr/bin/sleep', join(home, 'Zoom Workplace'))
  const zoom = spawn(join(home, 'Zoom Workplace'), ['60'])
  onTestFinished(() => void zoom.kill())
  await vi.waitFor(() => expect(delay()).toBe(650), 10_000)
  install('Granola')
  expect(delay()).toBe(2500)
})

it('follows the environment within limits, on macOS alone', () => {
  install('Granola')
  const delays = ['9000', '-5', '12.5', 'soon', ''].map((text) => {
    vi.stubEnv('KIROA_MEETING_PROMPT_DELAY_MS', text)
    return resolveMeetingPromptStrategy().delayMs
  })
  expect(delays).toEqual([5000, 0, 13, 2500, 2500])
  vi.stubEnv('KIROA_MEETING_PROMPT_DELAY_MS', '900')
  vi.mocked(hostPlatform).mockReturnValue('win32')
  expect(resolveMeetingPromptStrategy()).toEqual({ delayMs: 0, detectedCompetitors: [] })
})

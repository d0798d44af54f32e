import { afterEach, expect, it, vi } from 'vitest'
import { app } from '#native/shell/app.ts'
import { relaunchAfterQuit } from './relaunch.ts'

const commandLine = process.argv
afterEach(() => {
  process.argv = commandLine
})

it('starts again with the same arguments, but not with those for one start', () => {
  const relaunch = vi.spyOn(app, 'relaunch').mockReturnValue()
  const link = 'kiroa-desktop://auth-callback?sealed=1'
  process.argv = ['node', 'main.js', '--kiroa-installed-from-dmg', link, '--kiroa-renderer-url=http://localhost:5173/']
  relaunchAfterQuit()
  expect(relaunch).toHaveBeenCalledWith(['main.js', '--kiroa-renderer-url=http://localhost:5173/'])
})

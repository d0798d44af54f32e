/*
 * Checks that a channel is open to one kind of window only: the main window gets what no small
 * window claims, and is refused what one does.
 */
import { expect, it } from 'vitest'
import { isOpenTo, type WindowKind } from './window-channels.ts'

// The last row is false because an unlisted channel falls to the main window; paired with 'main'
// it would be true.
it.each<[WindowKind, string, boolean]>([
  ['main', 'auth:get-token', true],
  ['main', 'recording-nub:update-video-state', true],
  ['main', 'recording-nub:stop-recording', false],
  ['recording-nub', 'recording-nub:stop-recording', true],
  ['recording-nub', 'recording-nub:source-picker-choose', false],
  ['recording-nub', 'recording-nub:update-video-state', false],
  ['notification', 'notification-window:action', true],
  ['notification', 'update:install', false],
  ['system-audio-overlay', 'auth:get-token', false],
  ['live-transcript', 'no:such-channel', false]
])('%s may use %s: %s', (window, channel, isOpen) => {
  expect(isOpenTo(window, channel)).toBe(isOpen)
})

import { describe, expect, it, vi } from 'vitest'
import type { BridgeShell } from '#shared/channels/bridge-shell.ts'
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import { isOpenTo } from '#shared/channels/window-channels.ts'
import createDesktopBridge from './main-window.ts'

type Member = (...args: unknown[]) => unknown

/** A bridge whose shell notes what is asked of it, and lets the test speak for the main process. */
function openBridge() {
  const uses: { kind: keyof BridgeShell; channel: string; args: unknown[] }[] = []
  const listeners = new Set<{ channel: string; hear: Member }>()
  const shell: BridgeShell = {
    hostPlatform: 'win32',
    invoke: async (channel, ...args) => {
      uses.push({ kind: 'invoke', channel, args })
      return undefined as never
    },
    send: (channel, ...args) => void uses.push({ kind: 'send', channel, args }),
    on: (channel, listener) => {
      uses.push({ kind: 'on', channel, args: [] })
      const entry = { channel, hear: listener as Member }
      listeners.add(entry)
      return () => void listeners.delete(entry)
    }
  }
  const post = (channel: string, ...payload: unknown[]) => {
    for (const listener of listeners) if (listener.channel === channel) listener.hear(...payload)
  }
  return { bridge: createDesktopBridge(shell), uses, post }
}

describe('the main window’s bridge', () => {
  it('uses each of its channels once, and every channel that is no other window’s', () => {
    const { bridge, uses } = openBridge()
    const members = Object.values(bridge).flatMap((member: unknown) =>
      typeof member === 'object' ? Object.values(member as object) : member
    )
    for (const member of members) if (typeof member === 'function') (member as Member)()

    const used = uses.map(({ channel }) => channel)
    expect(new Set(used).size).toBe(used.length)
    expect(uses.filter(({ kind, channel }) => kind !== 'on' && !isOpenTo('main', channel))).toEqual([])

    const ofSmallWindows = /^(recording-nub|notification-window|system-audio-overlay):/
    expect(used.filter((channel) => ofSmallWindows.test(channel)).sort()).toEqual([
      'recording-nub:create-note',
      'recording-nub:open-active-meeting',
      'recording-nub:source-picker-event',
      'recording-nub:update-video-state'
    ])
    expect(Object.values(IPC_CHANNELS).filter((channel) => !ofSmallWindows.test(channel) && !used.includes(channel))).toEqual([
      'diagnostics:get-recent-requests',
      'recording:speaker-recovered',
      'recording:max-duration-warning',
      'recording:quiet-warning',
      'recording:reconnect-failed'
    ])
  })

  const { bridge, uses } = openBridge()
  const { recording, imessage, meetingMediaPoc } = bridge
  const handle = { kind: 'phone', value: '+15550100' } as const
  it.each<[string, () => unknown, string, unknown[]]>([
    [
      'packs a start',
      () => recording.startRecording('m1', 'calendar_event', ['Kiroa'], 'Demo', 's1'),
      'recording:start',
      [{ meetingId: 'm1', mode: 'calendar_event', keyterms: ['Kiroa'], meetingTitle: 'Demo', sessionId: 's1' }]
    ],
    [
      'leaves out what a start is not given',
      () => recording.startRecording(null, 'adhoc'),
      'recording:start',
      [{ meetingId: null, mode: 'adhoc' }]
    ],
    ['packs a session', () => recording.noteLocalSessionId('s1'), 'recording:note-session-id', [{ sessionId: 's1' }]],
    ['forgets a session', () => recording.noteLocalSessionId(null), 'recording:note-session-id', [{ sessionId: null }]],
    ['packs an expired session', () => recording.stopExpiredSession('s1'), 'recording:stop-expired-session', [{ sessionId: 's1' }]],
    ['packs conversations', () => imessage.evaluateEligibility([]), 'imessage:evaluate-eligibility', [{ conversations: [] }]],
    [
      'keeps the order of arguments',
      () => imessage.enableChat('c1', 4, handle, 'new_only'),
      'imessage:enable-chat',
      ['c1', 4, handle, 'new_only']
    ],
    ['adds an excluded contact', () => imessage.addContactExclusion('c1', 4, 'p1'), 'imessage:add-contact-exclusion', ['c1', 4, 'p1']],
    [
      'removes an excluded contact',
      () => imessage.removeContactExclusion('c1', 4, 'p1'),
      'imessage:remove-contact-exclusion',
      ['c1', 4, 'p1']
    ],
    ['adds an excluded list', () => imessage.addListExclusion('c1', 4, 'l1'), 'imessage:add-list-exclusion', ['c1', 4, 'l1']],
    ['removes an excluded list', () => imessage.removeListExclusion('c1', 4, 'l1'), 'imessage:remove-list-exclusion', ['c1', 4, 'l1']],
    ['turns no missing argument into null', () => meetingMediaPoc.stop('s1'), 'meeting-media:stop', ['s1', undefined, undefined]],
    ['passes no click along', () => (recording.stopRecording as Member)({ type: 'click' }), 'recording:stop', []]
  ])('%s', (_what, call, channel, args) => {
    call()
    expect(uses.at(-1)).toEqual({ kind: 'invoke', channel, args })
  })

  it('hands on a message’s payload until the subscription ends', () => {
    const { bridge, post } = openBridge()
    const first = vi.fn<Member>()
    const second = vi.fn<Member>()
    const stopFirst = bridge.recording.onRecordingEnded(first)
    bridge.recording.onRecordingEnded(second)
    post('recording:ended', { windowId: 'w1' })
    stopFirst()
    post('recording:ended', { windowId: null })
    expect(first.mock.calls).toEqual([[{ windowId: 'w1' }]])
    expect(second.mock.calls).toEqual([[{ windowId: 'w1' }], [{ windowId: null }]])
  })

  it('hands on nothing with a bare signal, whatever came with it', () => {
    const { bridge, post } = openBridge()
    const granted = vi.fn<Member>()
    bridge.recording.onPermissionsGranted(granted)
    post('recording:permissions-granted', {})
    expect(granted.mock.calls).toEqual([[]])
  })
})

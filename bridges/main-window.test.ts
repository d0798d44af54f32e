/*
 * Checks the main window's bridge against a shell that records calls instead of sending them.
 * openBridge builds both and returns post, with which a test plays the main process. The first
 * test compares the channels used with the shared list; the others look at what arguments and
 * payloads get through.
 */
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
    // The bridge hands answers on without reading them, so an undefined one will do for every
    // channel.
    invoke: async (channel, ...args) => {
      uses.push({ kind: 'invoke', channel, args })
      return undefined as never
    },
    send: (channel, ...args) => void uses.push({ kind: 'send', channel, args }),
    on: (channel, listener) => {
      uses.push({ kind: 'on', channel, args: [] })
      // A new object for each subscription, so the same listener can be registered twice and each
      // registration ended by itself.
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
    // Groups are opened one level deep. A plain value such as platform stays in the list and is
    // passed over by the function check below.
    const members = Object.values(bridge).flatMap((member: unknown) =>
      typeof member === 'object' ? Object.values(member as object) : member
    )
    // Called without arguments: a subscription merely registers its missing callback, which
    // nothing here calls.
    for (const member of members) if (typeof member === 'function') (member as Member)()

    const used = uses.map(({ channel }) => channel)
    // A channel used twice would make the set smaller than the list.
    expect(new Set(used).size).toBe(used.length)
    expect(uses.filter(({ kind, channel }) => kind !== 'on' && !isOpenTo('main', channel))).toEqual([])

    const ofSmallWindows = /^(recording-nub|notification-window|system-audio-overlay):/
    // These channels carry a small window's prefix but belong to the main window's bridge too. A
    // new one has to be added here.
    expect(used.filter((channel) => ofSmallWindows.test(channel)).sort()).toEqual([
      'recording-nub:create-note',
      'recording-nub:open-active-meeting',
      'recording-nub:source-picker-event',
      'recording-nub:update-video-state'
    ])
    // Channels without a member in this bridge, in the order of IPC_CHANNELS, since this list is
    // not sorted.
    expect(Object.values(IPC_CHANNELS).filter((channel) => !ofSmallWindows.test(channel) && !used.includes(channel))).toEqual([
      'diagnostics:get-recent-requests',
      'recording:speaker-recovered',
      'recording:max-duration-warning',
      'recording:quiet-warning',
      'recording:reconnect-failed'
    ])
  })

  it('passes no click along with a call', () => {
    const { bridge, uses } = openBridge()
    ;(bridge.recording.getDiagnostics as Member)({ type: 'click' })
    expect(uses).toEqual([{ kind: 'invoke', channel: 'recording:get-diagnostics', args: [] }])
  })

  it('hands on a message’s payload until the subscription ends', () => {
    const { bridge, post } = openBridge()
    const first = vi.fn<Member>()
    const second = vi.fn<Member>()
    const stopFirst = bridge.recording.onRecordingEnded(first)
    bridge.recording.onRecordingEnded(second)
    post('recording:ended', { windowId: 'w1' })
    // Ending one subscription must leave the other: the second message reaches second alone.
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
    // One call with an empty argument list; the posted object must not arrive.
    expect(granted.mock.calls).toEqual([[]])
  })
})

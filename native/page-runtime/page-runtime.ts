import { replaceDisplayMedia } from './display-media.ts'
import { followLinks } from './follow-links.ts'
import { provideFullScreenExit } from './full-screen-exit.ts'
import { keepBrowserOut } from './keep-browser-out.ts'
import { MenuBar } from './menu-bar/menu-bar.ts'
import {
  decodeMessage,
  DISPLAY_CAPTURE,
  DISPLAY_DUE,
  DISPLAY_END,
  encodeMessage,
  IN_SIGHT,
  MENU,
  type MenuBarEntry,
  type BytesText,
  type DisplayOffer,
  type MainMessage,
  type PageMessage,
  type WindowSignal
} from './message-codec.ts'
import { reportFocus } from './report-focus.ts'
import { reportSolidParts } from './report-solid-parts.ts'

type Listener = (...values: unknown[]) => void

/** What a window's bridge script gets from the shell. */
export interface PageShell {
  hostPlatform: string
  invoke(channel: string, ...values: unknown[]): Promise<unknown>
  send(channel: string, ...values: unknown[]): void
  on(channel: string, listener: Listener): () => void
}

// Long messages cross much faster in slices; the last one ends the message.
const SLICE = 64 * 1024

const base64: BytesText = {
  toText: (bytes) => bytes.toBase64(),
  fromText: (text) => Uint8Array.fromBase64(text)
}

/** Joins a new document to the main process. Runs before any script of the page and leaves nothing global but the way in. */
export function connectPage(post: (text: string) => void, receiver: string, hostPlatform: string): PageShell {
  const listeners = new Map<string, Set<Listener>>()
  const calls = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>()
  let lastCall = 0

  const postMessage = (message: PageMessage): void => {
    const text = encodeMessage(message, base64)
    let start = 0
    for (; text.length - start > SLICE; start += SLICE) post('+' + text.slice(start, start + SLICE))
    post('.' + text.slice(start))
  }

  const invoke: PageShell['invoke'] = (channel, ...values) =>
    new Promise((resolve, reject) => {
      calls.set(++lastCall, { resolve, reject })
      postMessage({ kind: 'invoke', id: lastCall, channel, values })
    })

  const receive = (text: string): void => {
    const message = decodeMessage(text, base64) as MainMessage
    if (message.kind === 'event') {
      for (const listener of [...(listeners.get(message.channel) ?? [])]) callSafely(listener, message.values)
      return
    }
    const call = calls.get(message.id)
    calls.delete(message.id)
    if (message.kind === 'answer') call?.resolve(message.value)
    else call?.reject(new Error(message.message))
  }
  Object.defineProperty(globalThis, receiver, { value: receive })

  reportWindow((state) => postMessage({ kind: 'window', state }))
  // The shell answers the question that this raises before anybody sees it, and so decides what closes or leaves the page.
  addEventListener('beforeunload', (event) => event.preventDefault())
  // The menu comes first: some of its shortcuts are the browser's too.
  const menuBar = new MenuBar((menuChoice) => postMessage({ kind: 'window', state: { menuChoice } }))
  listeners.set(MENU, new Set([(entries) => menuBar.set(entries as MenuBarEntry[])]))
  keepBrowserOut()
  provideFullScreenExit(() => postMessage({ kind: 'window', state: { leavesFullScreen: true } }))
  const endDisplays = replaceDisplayMedia(
    (wish) => invoke(DISPLAY_CAPTURE, wish) as Promise<DisplayOffer | undefined>,
    () => invoke(DISPLAY_DUE)
  )
  listeners.set(DISPLAY_END, new Set([endDisplays]))
  followLinks((url) => postMessage({ kind: 'link', url }))
  addEventListener('DOMContentLoaded', () => {
    const root = document.documentElement
    if (!root.hasAttribute('data-floating')) return
    reportSolidParts((solidParts) => postMessage({ kind: 'window', state: { solidParts } }))
    // The browser takes a floating window to be on the screen at all times; with this mark, its page can let its animations rest.
    listeners.set(IN_SIGHT, new Set([(isInSight) => root.toggleAttribute('data-in-sight', isInSight === true)]))
    // A floating window's size is fixed, and without the keyboard nobody could take a zoom back.
    addEventListener('wheel', (event) => event.ctrlKey && event.preventDefault(), { passive: false })
  })

  return {
    hostPlatform,
    invoke,
    send: (channel, ...values) => postMessage({ kind: 'send', channel, values }),
    on: (channel, listener) => {
      // Each subscription is its own entry, so that the same function can subscribe twice and leave once.
      const entry: Listener = (...values) => listener(...values)
      const entries = listeners.get(channel) ?? new Set()
      listeners.set(channel, entries.add(entry))
      return () => void entries.delete(entry)
    }
  }
}

/** One failing listener keeps neither the others nor the next message from being heard. */
function callSafely(listener: Listener, values: unknown[]): void {
  try {
    listener(...values)
  } catch (error) {
    reportError(error)
  }
}

function reportWindow(report: (state: WindowSignal) => void): void {
  reportFocus((focused) => report({ focused }))
  const reportSight = () => report({ inSight: !document.hidden })
  document.addEventListener('visibilitychange', reportSight)
  reportSight()
  const fullscreen = matchMedia('(display-mode: fullscreen)')
  fullscreen.addEventListener('change', () => report({ fullscreen: fullscreen.matches }))
  const dark = matchMedia('(prefers-color-scheme: dark)')
  dark.addEventListener('change', () => report({ dark: dark.matches }))
  report({ dark: dark.matches })
  const calm = matchMedia('(prefers-reduced-motion: reduce)')
  calm.addEventListener('change', () => report({ reducedMotion: calm.matches }))
  report({ reducedMotion: calm.matches })
}

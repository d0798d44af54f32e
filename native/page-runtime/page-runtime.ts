import { decodeMessage, encodeMessage, type BytesText, type MainMessage, type PageMessage, type WindowSignal } from './message-codec.ts'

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

/** A browser's shortcuts that would open a window of its own over the app, save the page as a file or hold it up to print it. */
const BROWSER_SHORTCUTS = new Set([
  'Ctrl+N',
  'Ctrl+Shift+N',
  'Ctrl+T',
  'Ctrl+Shift+T',
  'Ctrl+H',
  'Ctrl+J',
  'Ctrl+P',
  'Ctrl+Shift+P',
  'Ctrl+S',
  'Ctrl+U',
  'Ctrl+Shift+O',
  'Ctrl+Shift+Delete',
  'Shift+Escape',
  'Alt+Home',
  'F1',
  'F7'
])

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
  keepDroppedFilesOut()
  keepBrowserShortcutsOut()
  keepBrowserMenuOut()

  return {
    hostPlatform,
    invoke: (channel, ...values) =>
      new Promise((resolve, reject) => {
        calls.set(++lastCall, { resolve, reject })
        postMessage({ kind: 'invoke', id: lastCall, channel, values })
      }),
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
  addEventListener('focus', () => report({ focused: true }))
  addEventListener('blur', () => report({ focused: false }))
  if (document.hasFocus()) report({ focused: true })
  const fullscreen = matchMedia('(display-mode: fullscreen)')
  fullscreen.addEventListener('change', () => report({ fullscreen: fullscreen.matches }))
  const dark = matchMedia('(prefers-color-scheme: dark)')
  dark.addEventListener('change', () => report({ dark: dark.matches }))
  report({ dark: dark.matches })
}

/** A file dropped where no part of the page takes it would replace the app by its contents. */
function keepDroppedFilesOut(): void {
  const refuse = (event: DragEvent): void => {
    if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return
    event.preventDefault()
    event.dataTransfer.dropEffect = 'none'
  }
  addEventListener('dragover', refuse)
  addEventListener('drop', refuse)
}

function keepBrowserShortcutsOut(): void {
  const refuse = (event: KeyboardEvent): void => {
    const key = event.key.length === 1 ? event.key.toUpperCase() : event.key
    const keys = [(event.ctrlKey || event.metaKey) && 'Ctrl', event.altKey && 'Alt', event.shiftKey && 'Shift', key]
    if (BROWSER_SHORTCUTS.has(keys.filter(Boolean).join('+'))) event.preventDefault()
  }
  // The page has the first say on every key: added anew each time, this listener comes after all of the page's own.
  const comeLast = (): void => {
    removeEventListener('keydown', refuse)
    addEventListener('keydown', refuse)
  }
  addEventListener('keydown', comeLast, { capture: true })
}

/** The browser's own menu is of use only to copy and paste; the rest of it belongs to web sites. */
function keepBrowserMenuOut(): void {
  addEventListener('contextmenu', (event) => {
    const { target } = event
    const isEditable = target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea'))
    if (!isEditable && getSelection()?.isCollapsed !== false) event.preventDefault()
  })
}

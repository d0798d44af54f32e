/** What crosses between a page and the main process, in either direction. */
export type PageMessage =
  | { kind: 'invoke'; id: number; channel: string; values: unknown[] }
  | { kind: 'send'; channel: string; values: unknown[] }
  | { kind: 'window'; state: WindowSignal }
  | { kind: 'link'; url: string }

export type MainMessage =
  | { kind: 'event'; channel: string; values: unknown[] }
  | { kind: 'answer'; id: number; value: unknown }
  | { kind: 'failure'; id: number; message: string }

/** What only the page can see of its window. */
export type WindowSignal =
  | { focused: boolean }
  | { inSight: boolean }
  | { fullscreen: boolean }
  | { leavesFullScreen: true }
  | { dark: boolean }
  | { reducedMotion: boolean }
  | { solidParts: SolidPart[] }
  | { menuChoice: number }

/** Something that a floating window's page draws, in the page's own units. */
export interface SolidPart {
  x: number
  y: number
  width: number
  height: number
  radius: number
}

/** The shell's own event for a floating window's page: whether anybody can see it. */
export const IN_SIGHT = 'shell:in-sight'

/** The shell's own event for the page of a window to work in: the entries of its menu bar. */
export const MENU = 'shell:menu'

/** The shell's own channel, on which any page asks for the pictures of a window or a screen. */
export const DISPLAY_CAPTURE = 'shell:display-capture'

export interface DisplayWish {
  video: boolean
  audio: boolean
  /** The pictures get just this size, with the source in the middle and black beside it. */
  width?: number
  height?: number
  maxFrameRate?: number
}

/** The shell's own event for a page: whatever it gets of a window or a screen ends now. */
export const DISPLAY_END = 'shell:display-end'

/** A page's question about what the desktop shares: it is answered when a picture should have come. */
export const DISPLAY_DUE = 'shell:display-due'

export type DisplayOffer = DisplayStreamOffer | DesktopShareOffer

/** Only the desktop can show it. The browser has the desktop ask its user which one. */
export interface DesktopShareOffer {
  surface: 'monitor' | 'window'
}

/** Where the pictures are to be had by posting the secret, and what they are like. */
export interface DisplayStreamOffer {
  url: string
  secret: string
  width: number
  height: number
  frameRate: number
}

export interface MenuBarEntry {
  /** What the page tells when the entry is chosen. */
  id: number
  type?: 'separator' | 'radio'
  label?: string
  accelerator?: string
  /** Its keys are only named; the page or the browser answers them. */
  leavesKeys?: boolean
  isEnabled: boolean
  isVisible: boolean
  isChecked?: boolean
  submenu?: MenuBarEntry[]
}

/** How this process writes bytes as text; pages and Node each have their own quick way. */
export interface BytesText {
  toText(bytes: Uint8Array): string
  fromText(text: string): Uint8Array
}

// The key of what JSON cannot hold. A record that has this key itself crosses as the list of its entries.
const MARK = '\u0000'
// No bytes are written like this.
const NONE = '-'

/** Writes a message as text. Bytes pass as bytes, and a missing list entry stays missing instead of becoming null. */
export function encodeMessage(message: PageMessage | MainMessage, bytes: BytesText): string {
  return JSON.stringify(message, function (this: Record<string, unknown>, key, json: unknown) {
    // Node's buffers turn themselves into lists of numbers before they get here.
    const value = this[key] instanceof Uint8Array ? this[key] : json
    if (value === undefined) return Array.isArray(this) || key === 'value' ? { [MARK]: NONE } : undefined
    if (value instanceof Uint8Array) return { [MARK]: bytes.toText(value) }
    if (value instanceof ArrayBuffer) return { [MARK]: bytes.toText(new Uint8Array(value)) }
    return isMarked(value) ? { [MARK]: Object.entries(value) } : value
  })
}

export function decodeMessage(text: string, bytes: BytesText): PageMessage | MainMessage {
  const hasMarks = text.includes('"\\u0000"')
  return JSON.parse(text, hasMarks ? (_key, value: unknown) => restore(value, bytes) : undefined) as PageMessage | MainMessage
}

function restore(value: unknown, bytes: BytesText): unknown {
  if (!isMarked(value)) return value
  const marked = value[MARK] as string | [string, unknown][]
  if (Array.isArray(marked)) return Object.fromEntries(marked)
  return marked === NONE ? undefined : bytes.fromText(marked)
}

function isMarked(value: unknown): value is { [MARK]: unknown } {
  return typeof value === 'object' && value !== null && MARK in value
}

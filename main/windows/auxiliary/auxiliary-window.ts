import { hostPlatform } from '#native/host/host-platform.ts'
import { dock } from '#native/shell/dock.ts'
import { FloatingWindow } from '#native/shell/floating-window.ts'
import type { Rectangle } from '#native/shell/geometry.ts'
import { auxiliaryBridge } from '../../core/channels/window-bridges.ts'
import { developmentPage, isServed } from '../../core/main-window/development-page.ts'
import { auxiliaryPageAddress } from '../../core/main-window/page-files.ts'
import { applyAppIcon } from '../../core/preferences/appearance.ts'

/** The small windows, each under the name of its bridge, with the folder of its page. */
const AUXILIARY_WINDOWS = {
  'recording-nub': { title: 'Kiroa floating widget', page: 'recording-nub' },
  'source-picker': { title: 'Choose what to record', page: 'recording-nub-source-picker' },
  'live-transcript': { title: 'Kiroa live transcript', page: 'recording-nub-transcript' },
  notification: { title: 'Notification', page: 'notification' },
  'system-audio-overlay': { title: 'Kiroa system audio helper', page: 'system-audio-overlay' }
}

export type AuxiliaryKind = keyof typeof AUXILIARY_WINDOWS

/** A window that is out of sight until its owner shows it. */
export function createAuxiliaryWindow(kind: AuxiliaryKind, bounds: Rectangle, title = AUXILIARY_WINDOWS[kind].title): FloatingWindow {
  return new FloatingWindow({ title, bounds, bridge: auxiliaryBridge(kind) })
}

/** Loads the window's page, or hands a loaded one another fragment. A window whose page cannot be loaded is destroyed. */
export async function loadAuxiliaryWindow(window: FloatingWindow, kind: AuxiliaryKind, fragment?: string): Promise<void> {
  try {
    const { page } = AUXILIARY_WINDOWS[kind]
    const server = developmentPage()
    const address = server && (await isServed(server)) ? new URL(`/auxiliary/${page}/index.html`, server).href : auxiliaryPageAddress(page)
    await window.page.load(fragment ? `${address}#${fragment}` : address)
  } catch (error) {
    window.destroy()
    throw error
  }
}

export function isLiveWindow<W extends { isDestroyed: boolean }>(window: W | undefined): window is W {
  return window !== undefined && !window.isDestroyed
}

export function clampDimension(value: number, min: number, max: number): number {
  return Math.min(Math.max(value, min), max)
}

/** On macOS, a floating panel takes the app out of the dock. */
export function keepAppInDock(): void {
  if (hostPlatform() !== 'darwin') return
  dock.activationPolicy = 'regular'
  applyAppIcon()
}

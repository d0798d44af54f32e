import { hostPlatform } from '../../host/host-platform.ts'
import type { AppWindow } from '../app-window.ts'
import { app } from '../app.ts'
import { showMessageBox } from '../message-box.ts'
import type { MenuRole } from './menu-item.ts'

export interface StandardEntry {
  label: string
  accelerator?: string
  /** The page or the browser answers these keys already, and the menu only names them. */
  leavesKeys?: boolean
  /** Without it the entry is disabled: only macOS itself could do that. */
  run?: (window: AppWindow) => unknown
}

// From the browser's control protocol.
const CONTROL = 2
const META = 4
const SHIFT = 8
const KEY_CODES: Record<string, number> = { '=': 187, '-': 189 }

/** The entries that every program has. */
export function standardEntries(): Record<MenuRole, StandardEntry> {
  const isMac = hostPlatform() === 'darwin'
  const main = isMac ? 'Command' : 'Control'

  /** Chosen in the menu, it presses its keys: an editor in the page has its own idea of them. */
  const byKeys = (label: string, key: string, { command = '', withShift = false } = {}): StandardEntry => ({
    label,
    accelerator: `${main}+${withShift ? 'Shift+' : ''}${key}`,
    leavesKeys: true,
    run: ({ page }) =>
      page.pressKey({
        key: key.toLowerCase(),
        windowsVirtualKeyCode: KEY_CODES[key] ?? key.charCodeAt(0),
        modifiers: (process.platform === 'darwin' ? META : CONTROL) | (withShift ? SHIFT : 0),
        commands: command ? [command] : []
      })
  })

  return {
    about: {
      label: `About ${app.name}`,
      run: (window) => showMessageBox({ type: 'info', message: app.name, detail: `Version ${app.version}`, buttons: ['OK'] }, window)
    },
    services: { label: 'Services' },
    hide: { label: `Hide ${app.name}`, accelerator: 'Command+H', run: (window) => window.hide() },
    hideOthers: { label: 'Hide Others' },
    unhide: { label: 'Show All' },
    quit: { label: isMac ? `Quit ${app.name}` : 'Quit', accelerator: `${main}+Q`, run: () => app.quit() },
    close: { label: 'Close', accelerator: `${main}+W`, run: (window) => window.close() },
    undo: byKeys('Undo', 'Z', { command: 'undo' }),
    redo: byKeys('Redo', 'Z', { command: 'redo', withShift: true }),
    cut: byKeys('Cut', 'X', { command: 'cut' }),
    copy: byKeys('Copy', 'C', { command: 'copy' }),
    paste: byKeys('Paste', 'V', { command: 'paste' }),
    pasteAndMatchStyle: byKeys('Paste and Match Style', 'V', { command: 'pasteAndMatchStyle', withShift: true }),
    delete: { label: 'Delete', run: ({ page }) => page.pressKey({ commands: ['delete'] }) },
    selectAll: byKeys('Select All', 'A', { command: 'selectAll' }),
    toggleDeveloperTools: {
      label: 'Toggle Developer Tools',
      accelerator: isMac ? 'Command+Alt+I' : 'Control+Shift+I',
      run: ({ page }) => page.toggleDeveloperTools()
    },
    resetZoom: byKeys('Actual Size', '0'),
    zoomIn: byKeys('Zoom In', '='),
    zoomOut: byKeys('Zoom Out', '-'),
    toggleFullScreen: {
      label: 'Toggle Full Screen',
      accelerator: isMac ? 'Control+Command+F' : 'F11',
      run: (window) => toggleState(window, 'fullscreen')
    },
    minimize: { label: 'Minimize', accelerator: `${main}+M`, run: (window) => window.minimize() },
    zoom: { label: 'Zoom', run: (window) => toggleState(window, 'maximized') },
    front: { label: 'Bring All to Front', run: (window) => window.focus() },
    // The app has one window to work in.
    windowList: { label: app.name, run: (window) => window.focus() }
  }
}

async function toggleState({ page }: AppWindow, state: 'fullscreen' | 'maximized'): Promise<void> {
  const current = (await page.windowBounds())?.windowState
  // The browser leaves the full screen for the normal state only.
  if (current === state || current === 'fullscreen') await page.setWindowBounds({ windowState: 'normal' })
  if (current !== state) await page.setWindowBounds({ windowState: state })
}

import { afterThePage } from './after-the-page.ts'
import { shortcutOf } from './shortcut-of.ts'

/** A browser's shortcuts that would reload the app, save or print it, or open a bar, a tool or a window over it. */
const BROWSER_SHORTCUTS = new Set([
  ...['D', 'F', 'G', 'H', 'J', 'N', 'O', 'P', 'R', 'S', 'T', 'U', 'F5'].map((key) => `Control+${key}`),
  ...['C', 'D', 'G', 'I', 'J', 'M', 'N', 'O', 'P', 'R', 'T', 'F5', 'Delete'].map((key) => `Control+Shift+${key}`),
  ...['F3', 'F5', 'Escape'].map((key) => `Shift+${key}`),
  ...['F1', 'F3', 'F5', 'F7', 'F12', 'Alt+Home', 'BrowserRefresh', 'BrowserHome', 'BrowserSearch']
])

/** Leaves a person only what the app offers: no menu and no shortcut of the browser, and no page that is dropped into the window. */
export function keepBrowserOut(): void {
  afterThePage('contextmenu', (event) => event.preventDefault())
  afterThePage('keydown', (event) => BROWSER_SHORTCUTS.has(shortcutOf(event).replace('Command', 'Control')) && event.preventDefault())
  afterThePage('dragover', refuseDrop)
  afterThePage('drop', refuseDrop)
}

/** The browser would open a file or a link that no part of the page takes. A text field takes a link as its text. */
function refuseDrop(event: DragEvent): void {
  const { dataTransfer, target } = event
  const takesText = target instanceof Element && target.matches(':read-write')
  if (!dataTransfer?.types.some((type) => type === 'Files' || (type === 'text/uri-list' && !takesText))) return
  event.preventDefault()
  dataTransfer.dropEffect = 'none'
}

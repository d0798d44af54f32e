import { randomUUID } from 'node:crypto'
import { AppWindow } from './app-window.ts'
import { app } from './app.ts'
import { schemes } from './schemes.ts'

const SCHEME = 'dialog'

export interface DialogOptions {
  title: string
  width: number
  height: number
  /** The whole document; a script in it runs only under this nonce. */
  html: string
  scriptNonce?: string
  parent?: AppWindow
  /** Hears what the document's script requests below its own address, such as "2" for "./2". */
  onRequest?: (path: string) => void
}

const dialogs = new Map<string, DialogOptions>()

schemes.handle(SCHEME, async ({ url }) => {
  const { host, pathname } = new URL(url)
  const dialog = dialogs.get(host)
  if (!dialog) return new Response(null, { status: 404 })
  const path = pathname.slice(1)
  if (path === '') return new Response(dialog.html, { headers: documentHeaders(dialog) })
  dialog.onRequest?.(path)
  return new Response(null, { status: 204 })
})

function documentHeaders({ scriptNonce }: DialogOptions): Record<string, string> {
  const scripts = scriptNonce ? `script-src 'nonce-${scriptNonce}'; connect-src 'self'` : ''
  return {
    'content-type': 'text/html; charset=utf-8',
    'content-security-policy': `default-src 'none'; img-src 'self'; style-src 'unsafe-inline'; ${scripts}`
  }
}

/**
 * Opens a small window that the user cannot resize. It appears when its document has drawn, as high as that needs, and
 * `shown` says so, or why it could not.
 */
export function openDialog(options: DialogOptions): { window: AppWindow; shown: Promise<void> } {
  const id = randomUUID()
  const { title, width, height, parent } = options
  const window = new AppWindow({ title, width, height, parent, isDialog: true, backgroundColors: { light: '#ffffff', dark: '#262626' } })
  dialogs.set(id, options)
  window.once('closed', () => dialogs.delete(id))
  window.page.once('process-gone', () => window.destroy())
  return { window, shown: show(window, schemes.pageAddress(`${SCHEME}://${id}/`), width) }
}

async function show(window: AppWindow, address: string, width: number): Promise<void> {
  try {
    await window.page.load(address)
    const height = await window.page.contentHeight()
    if (height) window.setBounds({ width, height })
    window.show()
    window.focus()
  } catch (error) {
    if (window.isDestroyed) return
    window.destroy()
    throw error
  }
}

/** Opens a window for a document without scripts, which the caller closes by `destroy`. */
export function openFixedWindow(options: Pick<DialogOptions, 'title' | 'width' | 'height' | 'html'>): AppWindow {
  const { window, shown } = openDialog(options)
  shown.catch((error: unknown) => app.emit('problem', `The window "${options.title}" could not be opened`, error))
  return window
}

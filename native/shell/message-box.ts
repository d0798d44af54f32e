/*
 * Builds a small HTML page with a message and a row of buttons, shows it as a dialog and turns the
 * user's reaction into a button index. The page's script requests the index as a relative address;
 * the request settles the promise and destroys the window. A window that closes without a choice
 * answers with the cancel button, and a dialog that fails to show rejects.
 */
import { randomUUID } from 'node:crypto'
import type { AppWindow } from './app-window.ts'
import { app } from './app.ts'
import { openDialog } from './dialog-window.ts'

export interface MessageBox {
  type: 'info' | 'warning' | 'error'
  message: string
  detail?: string
  buttons: readonly string[]
  /** The button that Enter presses; the first one unless said otherwise. */
  defaultButton?: number
  /** The button that Escape and closing the box stand for; the default one unless said otherwise. */
  cancelButton?: number
}

/** Asks the user something, over the parent window or alone, and answers the index of the chosen button. */
export function showMessageBox(box: MessageBox, parent?: AppWindow): Promise<number> {
  // The order matters, as the second default reads the first: with neither given both are 0, and
  // with only a default button of 1 both are 1.
  const { defaultButton = 0, cancelButton = defaultButton } = box
  return new Promise((resolve, reject) => {
    // The dialog and the page's script tag get the same nonce, new for each box.
    const scriptNonce = randomUUID()
    const { window, shown } = openDialog({
      title: app.name,
      width: 440,
      height: 100,
      html: messageDocument({ ...box, defaultButton, cancelButton }, scriptNonce),
      scriptNonce,
      parent,
      onRequest: (button) => {
        // The answer has to come before the window is destroyed: a promise settles once, so the
        // cancel button that the closing resolves with is then ignored.
        resolve(Number(button))
        window.destroy()
      }
    })
    window.once('closed', () => resolve(cancelButton))
    shown.catch(reject)
  })
}

const MARKS = {
  info: { color: '#2563eb', shape: '<circle cx="12" cy="12" r="10"/><path d="M12 11v5M12 7.5v.01"/>' },
  warning: { color: '#d97706', shape: '<path d="M12 3 2 20.5h20zM12 10v4.5M12 17.5v.01"/>' },
  error: { color: '#dc2626', shape: '<circle cx="12" cy="12" r="10"/><path d="m8.5 8.5 7 7m0-7-7 7"/>' }
}

/**
 * The caller's texts are escaped on their way into the markup, while the two button indexes go
 * into the script as numbers. The default one has to name an existing button, since the script
 * focuses it.
 */
function messageDocument(box: Required<Omit<MessageBox, 'detail'>> & { detail?: string }, nonce: string): string {
  const { color, shape } = MARKS[box.type]
  // The position in this list becomes the answer, so the order must stay that of the caller.
  const buttons = box.buttons.map(
    (label, index) => `<button${index === box.defaultButton ? ' class="default"' : ''}>${escape(label)}</button>`
  )
  return `<!doctype html>
<meta charset="utf-8">
<title>${escape(app.name)}</title>
<style>
  :root { color-scheme: light dark; --surface: light-dark(#ffffff, #262626); --text: light-dark(#171717, #f5f5f5); --quiet: light-dark(#737373, #d4d4d4); --line: light-dark(#e5e5e5, #525252) }
  body { margin: 0; padding: 24px 24px 20px; background: var(--surface); color: var(--text); font: 13px/1.5 system-ui, sans-serif; cursor: default; user-select: none }
  main { display: grid; grid-template-columns: 28px 1fr; gap: 4px 16px }
  svg { grid-row: span 2; fill: none; stroke: ${color}; stroke-width: 1.8; stroke-linecap: round; stroke-linejoin: round }
  h1 { margin: 2px 0 0; font-size: 15px; font-weight: 600; line-height: 1.4 }
  p { margin: 0; color: var(--quiet); white-space: pre-line; overflow-wrap: anywhere; user-select: text }
  footer { display: flex; justify-content: flex-end; gap: 8px; margin-top: 20px }
  button { min-width: 72px; height: 32px; padding: 0 12px; border: 1px solid var(--line); border-radius: 6px; background: transparent; color: inherit; font: inherit; font-weight: 500 }
  button:hover { background: light-dark(#f5f5f5, #404040) }
  button.default { border-color: var(--text); background: var(--text); color: var(--surface) }
  button.default:hover { opacity: 0.88 }
  button:focus-visible { outline: 2px solid light-dark(#171717, #a3a3a3); outline-offset: 2px }
</style>
<main role="alertdialog" aria-labelledby="message" aria-describedby="detail">
  <svg width="28" height="28" viewBox="0 0 24 24" aria-hidden="true">${shape}</svg>
  <h1 id="message">${escape(box.message)}</h1>
  <p id="detail">${escape(box.detail ?? '')}</p>
</main>
<footer>${buttons.join('')}</footer>
<script nonce="${nonce}">
  const buttons = [...document.querySelectorAll('button')]
  const choose = (index) => fetch('./' + index)
  const focusBeside = (step) => buttons[buttons.indexOf(document.activeElement) + step]?.focus()
  buttons.forEach((button, index) => button.addEventListener('click', () => choose(index)))
  addEventListener('keydown', ({ key }) => {
    if (key === 'Escape') choose(${box.cancelButton})
    if (key === 'ArrowRight') focusBeside(1)
    if (key === 'ArrowLeft') focusBeside(-1)
  })
  buttons[${box.defaultButton}].focus()
</script>`
}

function escape(text: string): string {
  // One pass replaces each sign once, so the ampersands of the new references are not escaped
  // again: a<b becomes a&#60;b.
  return text.replace(/[&<>"]/g, (character) => `&#${character.charCodeAt(0)};`)
}

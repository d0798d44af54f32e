import { translate } from '#packages/i18n/index.ts'
import { toast } from '#packages/ui/index.ts'

interface CopyOptions {
  /** The same with its formatting, for programs that can paste it. */
  html?: string
  /** What is copied. With a name, the user is told of a failure. */
  itemName?: string
  showErrorToast?: boolean
}

/** Puts the text on the clipboard, or fails with the clipboard's error. Showing success is left to the caller. */
export async function copyToClipboard(text: string, { html, itemName, showErrorToast = true }: CopyOptions = {}): Promise<void> {
  try {
    await (html && typeof ClipboardItem !== 'undefined' ? writeFormatted(text, html) : navigator.clipboard.writeText(text))
  } catch (error) {
    if (html && (await tryPlainText(text))) return
    if (itemName && showErrorToast) {
      const description = translate('desktop:clipboard.failed', 'Failed to copy {{item}}', { item: itemName.toLowerCase() })
      toast({ variant: 'destructive', description })
    }
    throw error
  }
}

function writeFormatted(text: string, html: string): Promise<void> {
  const item = new ClipboardItem({
    'text/html': new Blob([html], { type: 'text/html' }),
    'text/plain': new Blob([text], { type: 'text/plain' })
  })
  return navigator.clipboard.write([item])
}

async function tryPlainText(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text)
    return true
  } catch {
    return false
  }
}

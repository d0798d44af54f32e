import type { Editor, Range } from '@tiptap/core'
import { useState } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { sanitizeUrl, withDefaultScheme } from './link-address.ts'
import { linkSelection, removeLinkInRange, unlinkSelection, updateLinkInRange } from './link-commands.ts'

export interface LinkFields {
  url: string
  text: string
}

interface LinkEditorOptions {
  editor: Editor | null
  /** What the note holds. A field follows it only until the user has typed there. */
  link: LinkFields
  onSave?: () => void
}

/** The state of a link's form. Without a range, saving and deleting act on the selection. */
export function useLinkEditor({ editor, link, onSave }: LinkEditorOptions) {
  const [typed, setTyped] = useState<Partial<LinkFields>>({})
  const [error, setError] = useState<string>()
  const { url, text } = { ...link, ...typed }

  function saveLink(range?: Range) {
    const address = url.trim()
    if (!editor || !address) return
    // "#part-2" is a place in the note, and stays as it is written.
    const href = address.startsWith('#') ? address : sanitizeUrl(withDefaultScheme(address), location.href)
    if (href === '#')
      return setError(translate('pkg-editor:linkEditForm.urlRefused', 'This address isn’t accepted. Try one that begins with https://'))

    const keepsText = text === link.text && (range !== undefined || !editor.state.selection.empty)
    const title = keepsText ? undefined : inPlaceOf(link.text, text.trim() || address)
    if (range ? updateLinkInRange(editor, range, title, href) : linkSelection(editor, title, href)) {
      setTyped({})
      onSave?.()
    }
  }

  return {
    url,
    text,
    error,
    setError,
    setUrl: (url: string) => {
      setTyped((others) => ({ ...others, url }))
      setError(undefined)
    },
    setText: (text: string) => setTyped((others) => ({ ...others, text })),
    saveLink,
    deleteLink: (range?: Range) => editor !== null && (range ? removeLinkInRange(editor, range) : unlinkSelection(editor))
  }
}

/** With the old text's blanks at its ends: a double click on a word can select the one behind it, too. */
const inPlaceOf = (text: string, title: string) => (text.trim() ? text.replace(text.trim(), () => title) : title)

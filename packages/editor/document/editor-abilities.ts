/*
 * Looks up by name what an editor is made of: marks and nodes in its schema, extensions in its
 * extension manager. A name without a match gives false, null or undefined, not an error.
 */
import type { AnyExtension, Editor } from '@tiptap/core'

/**
 * With a null editor the whole chain is undefined, so the answer is false.
 */
export const schemaHasMark = (name: string, editor: Editor | null) => editor?.schema?.marks[name] !== undefined

export const schemaHasNode = (name: string, editor: Editor | null) => editor?.schema?.nodes[name] !== undefined

/** Whether one of these extensions is installed. That none is, is worth a warning. */
export function hasAnyExtension(editor: Editor | null, names: string | readonly string[]): boolean {
  // A missing or destroyed editor ends here without the warning, which is about configuration.
  if (!editor || editor.isDestroyed) return false
  const wanted = [names].flat()
  if (editor.extensionManager.extensions.some(({ name }) => wanted.includes(name))) return true
  console.warn(
    `None of the extensions [${wanted.join(', ')}] were found in the editor schema. Ensure they are included in the editor configuration.`
  )
  return false
}

export function getExtensionByName(editor: Editor | null, name: string): AnyExtension | null {
  if (!editor || editor.isDestroyed) return null
  const extension = editor.extensionManager.extensions.find((installed) => installed.name === name)
  if (!extension) console.warn(`Extension "${name}" not found in the editor schema. Ensure it is included in the editor configuration.`)
  return extension ?? null
}

/** For an extension that an editor may well lack. */
export function getExtensionOptions<Options = object>(editor: Editor, name: string): Options | undefined {
  // Stays silent on a miss. Nothing checks the caller's `Options` against what the extension
  // holds.
  return editor.extensionManager.extensions.find((installed) => installed.name === name)?.options
}

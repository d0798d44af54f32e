import { Extension } from '@tiptap/core'

/** Swallows a shortcut that would send the line to the right for somebody who only meant to reload. */
export const disableRtlShortcut = Extension.create({
  name: 'disableRtlShortcut',
  addKeyboardShortcuts: () => ({ 'Mod-Shift-r': () => true, 'Mod-Shift-R': () => true })
})

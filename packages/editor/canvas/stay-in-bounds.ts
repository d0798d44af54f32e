import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import { boundPasted } from './bound-pasted.ts'

/** Longer than a book, in letters. A shorter note is laid out whole, since Ctrl+End finds the end of a line only where there is one. */
const VAST = 500_000

/** Keeps a large note from holding the window up. */
export const stayInBounds = Extension.create({
  name: 'stayInBounds',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        transformPasted: boundPasted,
        // Of a vast note, the browser lays out only what is in sight.
        attributes: ({ doc }): Record<string, string> => (doc.content.size > VAST ? { class: 'is-vast' } : {})
      }
    })
  ]
})

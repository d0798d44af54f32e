import { Extension } from '@tiptap/core'
import { Plugin, type Selection } from '@tiptap/pm/state'
import { translate } from '#packages/i18n/index.ts'

/**
 * Tab stays in the note, also where it indents nothing. Otherwise what is typed next would press the page's buttons.
 * Escape, then Tab, leaves the note, for whoever walks the page by keys.
 */
export const keepTab = Extension.create({
  name: 'keepTab',
  // After lists, tables and code, which have a use for it.
  priority: 1,
  addProseMirrorPlugins() {
    let leavesFrom: Selection | undefined
    return [
      new Plugin({
        props: {
          attributes: {
            'aria-description': translate(
              'pkg-editor:noteCanvasEditor.wayOut',
              'To leave the note, press Escape, then Tab. To format selected text, press Alt+F10.'
            )
          },
          handleDOMEvents: {
            // Before anything in the note can indent by it.
            keydown({ state }, { key }) {
              const leaves = key === 'Tab' && state.selection === leavesFrom
              if (leaves) leavesFrom = undefined
              return leaves
            }
          },
          handleKeyDown({ state }, { key, ctrlKey, altKey, metaKey }) {
            if (key === 'Escape') leavesFrom = state.selection
            return key === 'Tab' && !ctrlKey && !altKey && !metaKey
          }
        }
      })
    ]
  }
})

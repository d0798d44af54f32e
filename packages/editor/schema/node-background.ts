/*
 * Adds one colour attribute to a set of block types, together with the commands that write it. The
 * commands gather the selected blocks of those types and set the attribute on them in the current
 * transaction; parsing and rendering carry it through HTML, as a style or as a data attribute.
 */
import { Extension, isValidCSSStyleValue, type Command } from '@tiptap/core'
import { collectSelectedNodes, setAttributeOnNodes, type NodeTarget } from './selected-nodes.ts'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    nodeBackground: {
      setNodeBackgroundColor: (color: string) => ReturnType
      unsetNodeBackgroundColor: () => ReturnType
      toggleNodeBackgroundColor: (color: string) => ReturnType
    }
  }
}

/** Lets blocks of the given types have a background colour. */
export const nodeBackground = Extension.create<{ types: string[]; useStyle: boolean }>({
  name: 'nodeBackground',

  addOptions: () => ({
    types: ['paragraph', 'heading', 'blockquote', 'taskList', 'bulletList', 'orderedList', 'tableCell', 'tableHeader'],
    useStyle: true
  }),

  addGlobalAttributes() {
    const { types, useStyle } = this.options
    return [
      {
        types,
        attributes: {
          backgroundColor: {
            default: null,
            // Reads both forms that rendering can write, the style first. An empty string counts
            // as no colour and becomes null.
            parseHTML: (element) => element.style.backgroundColor || element.getAttribute('data-background-color') || null,
            renderHTML({ backgroundColor }) {
              // The value comes from peers and from pasted HTML, and must not bring declarations of its own.
              if (!isValidCSSStyleValue(backgroundColor)) return {}
              return useStyle ? { style: `background-color: ${backgroundColor}` } : { 'data-background-color': backgroundColor }
            }
          }
        }
      }
    ]
  },

  addCommands() {
    // The colour is chosen only after the blocks are collected, since toggling depends on what
    // they hold now. The selection is the transaction's, so earlier commands of a chain count.
    const paint =
      (colorFor: (targets: NodeTarget[]) => string): Command =>
      ({ tr }) => {
        const targets = collectSelectedNodes(tr.selection, this.options.types)
        // An empty colour is stored as null, the default, which is how unsetting works.
        return setAttributeOnNodes(tr, targets, 'backgroundColor', colorFor(targets) || null)
      }

    return {
      setNodeBackgroundColor: (color) => paint(() => color),
      unsetNodeBackgroundColor: () => paint(() => ''),
      // Clears only if all blocks have this very colour. With one red block and one plain,
      // toggling red paints both, and toggling again clears both.
      toggleNodeBackgroundColor: (color) =>
        paint((targets) => (targets.every(({ node }) => node.attrs.backgroundColor === color) ? '' : color))
    }
  }
})

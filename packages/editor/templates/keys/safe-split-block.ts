import { commands, Extension, isTextSelection } from '@tiptap/core'
import { canSplit } from '@tiptap/pm/transform'

/** Where deleting the selected text leaves no place to split, Enter only deletes it. The editor's own command would refuse the key. */
export const safeSplitBlock = Extension.create({
  name: 'safeSplitBlock',

  addCommands: () => ({
    splitBlock: (options) => (props) => {
      if (commands.splitBlock(options)(props)) return true
      const { tr, dispatch } = props
      const { selection } = tr
      if (!isTextSelection(selection) || selection.empty || !selection.$from.parent.isBlock || !canSplit(tr.doc, selection.from))
        return false
      if (dispatch) tr.deleteSelection().scrollIntoView()
      return true
    }
  })
})

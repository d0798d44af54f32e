import { Extension } from '@tiptap/core'

/** Has Backspace take back what Enter has just made of a line, such as a rule of dashes. Left alone, it would put the Enter into the text. */
export const takeBackEnter = Extension.create({
  name: 'takeBackEnter',
  // Before the standard Backspace.
  priority: 1000,
  addKeyboardShortcuts: () => ({
    Backspace: ({ editor: { state, commands } }) =>
      state.plugins.some((plugin) => plugin.spec.isInputRules && plugin.getState(state)?.text === '\n') && commands.undo()
  })
})

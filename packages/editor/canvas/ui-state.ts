/*
 * Keeps a few flags per editor in Tiptap's extension storage, so that separate menus can react to
 * each other. Commands write the flags, and `useUiState` reads them for a component. Tiptap
 * dispatches a transaction after such a command even if the document is unchanged, and this makes
 * the hook look again.
 */
import { Extension, type Editor } from '@tiptap/core'
import { useEditorState } from '@tiptap/react'

/** What the menus of one editor know of each other. None of it reaches the document. */
export interface UiState {
  commentInputVisible: boolean
  lockDragHandle: boolean
  isDragging: boolean
}

const DEFAULT_UI_STATE: UiState = { commentInputVisible: false, lockDragHandle: false, isDragging: false }

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    uiState: {
      commentInputShow: () => ReturnType
      commentInputHide: () => ReturnType
      setLockDragHandle: (isLocked: boolean) => ReturnType
      setIsDragging: (isDragging: boolean) => ReturnType
      resetUiState: () => ReturnType
    }
  }
  interface Storage {
    uiState?: UiState
  }
}

export const uiState = Extension.create<object, UiState>({
  name: 'uiState',
  // A copy for each editor, since the commands write into this object and would otherwise change
  // the defaults for all.
  addStorage: () => ({ ...DEFAULT_UI_STATE }),

  addCommands() {
    const set =
      (flags: Partial<UiState>) =>
      ({ dispatch }: { dispatch?: unknown }) => {
        // Under `editor.can()` there is no `dispatch`, and a mere question must change nothing.
        if (dispatch) Object.assign(this.storage, flags)
        return true
      }

    return {
      commentInputShow: () => set({ commentInputVisible: true }),
      commentInputHide: () => set({ commentInputVisible: false }),
      setLockDragHandle: (lockDragHandle) => set({ lockDragHandle }),
      setIsDragging: (isDragging) => set({ isDragging }),
      resetUiState: () => set(DEFAULT_UI_STATE)
    }
  }
})

/** The flags of an editor. The component draws again only when one of them changes. */
export function useUiState(editor: Editor | null): UiState {
  const flags = useEditorState({
    editor,
    selector() {
      if (!editor || editor.isDestroyed) return DEFAULT_UI_STATE
      const stored = editor.storage.uiState
      if (!stored) console.warn('Editor storage uiState is not initialized. Ensure you have the uiState extension added to your editor.')
      // The stored object is changed in place, so only a copy lets the old flags be compared with
      // the new.
      return { ...DEFAULT_UI_STATE, ...stored }
    }
  })
  return flags ?? DEFAULT_UI_STATE
}

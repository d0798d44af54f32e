import type { ReactNode } from 'react'
import { useIsNarrowViewport } from '#packages/ui/index.ts'
import { FloatingElement } from '../ui/floating/floating-element.tsx'
import { isToolbarSelectionValid } from '../ui/floating/toolbar-selection.ts'
import { useFloatingToolbarVisibility } from '../ui/floating/use-floating-toolbar-visibility.ts'
import { Toolbar } from '../ui/primitives/toolbar.tsx'
import { useContextEditor } from '../ui/use-editor-instance.ts'
import { useUiState } from './ui-state.ts'

/** Narrower windows have their toolbar at the bottom. */
export const FLOATING_TOOLBAR_MIN_WIDTH = 480

/** The toolbar that floats above a selection. Its groups are mounted only while it shows, so they cost nothing while typing. */
export function SelectionToolbar({ children }: { children: ReactNode }) {
  const editor = useContextEditor()
  const { lockDragHandle, commentInputVisible } = useUiState(editor)
  const isNarrow = useIsNarrowViewport(FLOATING_TOOLBAR_MIN_WIDTH)
  const { shouldShow } = useFloatingToolbarVisibility({
    editor,
    isSelectionValid: isToolbarSelectionValid,
    extraHideWhen: commentInputVisible
  })
  if (lockDragHandle || isNarrow) return null

  return (
    <FloatingElement shouldShow={shouldShow}>
      <Toolbar variant="floating">{children}</Toolbar>
    </FloatingElement>
  )
}

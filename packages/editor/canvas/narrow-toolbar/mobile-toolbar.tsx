/*
 * Draws the toolbar of a narrow window into the body of the page, outside the tree of its parent.
 * The outer component picks the editor and the current view, either the main buttons or one panel
 * that replaces them. The inner bar decides whether to show at all, from focus, selection and the
 * size of the editor, and places itself by the visible part of the window. The hooks that measure
 * and listen live in the inner bar, so they run only while it is mounted.
 */
import type { Editor } from '@tiptap/core'
import { EditorContext, useEditorState } from '@tiptap/react'
import { useMemo, useState, type ReactNode } from 'react'
import { createPortal } from 'react-dom'
import { useIsNarrowViewport } from '#packages/ui/index.ts'
import { hasNonEmptySelection } from '../../document/read-selection.ts'
import { belongingTo } from '../../ui/floating/editor-focus.ts'
import { isTextField } from '../../ui/keyboard/key-target.ts'
import { Toolbar } from '../../ui/primitives/toolbar.tsx'
import { useContextEditor } from '../../ui/use-editor-instance.ts'
import { useCursorVisibility } from '../../ui/viewport/use-cursor-visibility.ts'
import { useElementRect } from '../../ui/viewport/use-element-rect.ts'
import { useVisualViewport } from '../../ui/viewport/use-visual-viewport.ts'
import { FLOATING_TOOLBAR_MIN_WIDTH } from '../selection-toolbar.tsx'
import { MainToolbarContent } from './main-toolbar-content.tsx'
import { mobileToolbarViews, ToolbarViewPanel } from './toolbar-views.tsx'
import { useIsEngaged } from './use-is-engaged.ts'
import { useToolbarView } from './use-toolbar-view.ts'

/** The toolbar of narrow windows, at the bottom of the page. In wider ones it measures and watches nothing. */
export function MobileToolbar({ editor: given }: { editor?: Editor | null }) {
  const editor = useContextEditor(given)
  // A new object on each render would make every reader of the context render again.
  const context = useMemo(() => ({ editor }), [editor])
  const isNarrow = useIsNarrowViewport(FLOATING_TOOLBAR_MIN_WIDTH)
  const { viewId, showView, showMainView } = useToolbarView(isNarrow)
  // This return stands after the hooks, which React needs in the same order on each render. The
  // component stays mounted in a wide window, so useToolbarView can go back to the main view
  // there.
  if (!isNarrow || !editor || editor.isDestroyed) return null

  // No entry has the id 'main', so find gives undefined and the main buttons are drawn.
  const view = mobileToolbarViews.find(({ id }) => id === viewId)
  // The pressed button or field goes away with the panel, so the focus is handed back to the text.
  const goBack = () => {
    showMainView()
    editor.commands.focus()
  }

  return createPortal(
    <EditorContext value={context}>
      <BottomBar editor={editor}>
        {view ? (
          <ToolbarViewPanel view={view} onBack={goBack} />
        ) : (
          <MainToolbarContent editor={editor} isMobile toolbarViews={mobileToolbarViews} onViewChange={showView} />
        )}
      </BottomBar>
    </EditorContext>,
    document.body
  )
}

function BottomBar({ editor, children }: { editor: Editor; children: ReactNode }) {
  // Kept in state and not in a ref: once the bar is mounted it renders again, and its height
  // reaches useCursorVisibility.
  const [bar, setBar] = useState<HTMLDivElement | null>(null)
  // With a visible height of 500 and a body top of 0, the style below becomes 100% - 500px, which
  // puts the bar's lower edge 500px below the top.
  const viewport = useVisualViewport()
  const body = useCursorVisibility({ editor, overlayHeight: bar?.offsetHeight })
  const isEngaged = useIsEngaged(editor)
  // A selection that is not empty is enough without focus, and in a text that cannot be edited.
  const isWanted = useEditorState({ editor, selector: () => (isEngaged && editor.isEditable) || hasNonEmptySelection(editor) })
  // The editor of another tab stays mounted, and keeps its selection.
  const isEditorShown = useElementRect({ element: editor.view.dom }).width > 0
  if (!isWanted || !isEditorShown) return null

  return (
    <Toolbar
      ref={setBar}
      className="editor-bottom-toolbar"
      data-engaged={isEngaged}
      {...belongingTo(editor)}
      // The toolbar rides above an on-screen keyboard.
      style={{ bottom: `calc(100% - ${viewport.height - body.top}px)` }}
      // The text keeps the focus, and such a keyboard stays open.
      onMouseDown={(event) => isTextField(event.target) || event.preventDefault()}
      // The toolbar shows no scroll bar, and most wheels only turn up and down.
      onWheel={({ currentTarget, target, deltaY }) => currentTarget.contains(target as Node) && currentTarget.scrollBy(deltaY, 0)}
    >
      {children}
    </Toolbar>
  )
}

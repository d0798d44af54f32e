import type { EditorView } from '@tiptap/pm/view'

/** Pasted pictures take their room only once they have come. Until somebody scrolls or presses anything, the caret stays in sight. */
export function stayInSight(view: EditorView): void {
  // Those that were there before have been drawn.
  const pasted = view.dom.querySelectorAll('.node-image:empty')
  if (pasted.length === 0) return
  const growth = new ResizeObserver(() => view.hasFocus() && view.dispatch(view.state.tr.scrollIntoView()))
  for (const picture of pasted) growth.observe(picture)
  for (const type of ['wheel', 'pointerdown'])
    addEventListener(type, () => growth.disconnect(), { capture: true, once: true, passive: true })
}

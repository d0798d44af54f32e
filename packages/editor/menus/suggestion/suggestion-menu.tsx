import { flip, offset, shift, size, type Placement } from '@floating-ui/react'
import type { Editor } from '@tiptap/core'
import { useEffect, useState, type ReactNode } from 'react'
import { createPortal } from 'react-dom'
import { translate } from '#packages/i18n/index.ts'
import { useFloatingPopup, type FloatingPopupOptions } from '../../ui/floating/use-floating-popup.ts'
import { useMenuKeyboardNavigation } from '../../ui/keyboard/use-menu-keyboard-navigation.ts'
import { useContextEditor } from '../../ui/use-editor-instance.ts'
import { findNamedItem, type SuggestionListProps } from './suggestion-item.ts'
import { useSuggestion, type OpenSuggestion, type SuggestionSource } from './use-suggestion.ts'

const Z_INDEX = 1000
const VIEWPORT_PADDING = 8
const LEAST_HEIGHT = 160

interface PopupProps<Context> {
  /** "caret" places the popup at the trigger text, "element" at `anchorElement`. */
  anchorStrategy?: 'caret' | 'element'
  anchorElement?: HTMLElement | null
  matchAnchorWidth?: boolean
  placement?: Placement
  offsetPx?: number
  disableFlip?: boolean
  maxHeight?: number
  /** The popup's `data-selector`. */
  selector?: string
  /** Draws the popup into the page's body. */
  portal?: boolean
  floatingOptions?: FloatingPopupOptions
  /** The place of the entry that Enter takes before an arrow key has chosen one, or -1. */
  startIndex?: (suggestion: OpenSuggestion<Context>) => number
  children: (list: SuggestionListProps<Context>) => ReactNode
}

export type SuggestionMenuProps<Context = unknown> = SuggestionSource<Context> & PopupProps<Context> & { editor?: Editor | null }

/** A menu that opens at the caret on a trigger character, and is driven from the keyboard while the caret stays in the text. */
export function SuggestionMenu<Context>({ editor: given, ...props }: SuggestionMenuProps<Context>) {
  const editor = useContextEditor(given)
  const suggestion = useSuggestion(editor, props)
  // The keys and the selected entry live in the popup: a closed menu takes no key, and each opening starts anew.
  return editor && suggestion ? <SuggestionPopup {...props} editor={editor} suggestion={suggestion} /> : null
}

/** A list that may flip to the other side stays tall enough to be of use, however little room is left. */
function computeSuggestionMaxHeight(availableHeight: number, maxHeight: number, canFlip: boolean): number {
  return Math.min(maxHeight, canFlip ? Math.max(availableHeight, LEAST_HEIGHT) : availableHeight)
}

function SuggestionPopup<Context>({
  editor,
  suggestion,
  anchorStrategy = 'caret',
  anchorElement = null,
  matchAnchorWidth = false,
  placement = 'bottom-start',
  offsetPx = 10,
  disableFlip = false,
  maxHeight = 384,
  selector = 'editor-suggestion-menu',
  portal = false,
  floatingOptions,
  startIndex = findNamedItem,
  children
}: PopupProps<Context> & { editor: Editor; suggestion: OpenSuggestion<Context> }) {
  const { items, query, rect, measure, select, end } = suggestion
  const anchorRect = useElementRect(anchorStrategy === 'element' ? anchorElement : null)
  const { selectedIndex } = useMenuKeyboardNavigation({
    editor,
    items,
    query,
    startIndex: startIndex(suggestion),
    onSelect: select,
    onClose: end
  })

  const { ref, style, update, getFloatingProps } = useFloatingPopup(true, anchorRect ?? rect, Z_INDEX, {
    placement,
    strategy: portal ? 'fixed' : 'absolute',
    middleware: [
      offset(offsetPx),
      !disableFlip && flip({ crossAxis: false, padding: VIEWPORT_PADDING }),
      shift({ mainAxis: !disableFlip, padding: VIEWPORT_PADDING }),
      size({
        padding: VIEWPORT_PADDING,
        apply({ availableHeight, elements }) {
          const height = computeSuggestionMaxHeight(availableHeight, maxHeight, !disableFlip)
          elements.floating.style.setProperty('--suggestion-menu-max-height', `${height}px`)
        }
      })
    ],
    onOpenChange: end,
    ...floatingOptions
  })

  useEffect(update, [update, items.length, query])

  useEffect(() => {
    if (!portal) return
    // Other parts of the page scroll by themselves, such as a live transcript. Only a scroll that carries the text away counts.
    const endWhenMoved = ({ target }: Event) => {
      if (editor.isDestroyed || !(target instanceof Node) || !target.contains(editor.view.dom)) return
      if (measure()?.top !== rect?.top) end()
    }
    document.addEventListener('scroll', endWhenMoved, true)
    return () => document.removeEventListener('scroll', endWhenMoved, true)
  }, [portal, editor, rect, measure, end])

  const popup = (
    <div
      ref={ref}
      style={{ ...style, width: matchAnchorWidth ? anchorRect?.width : undefined }}
      // The editor keeps its focus and its selection when an entry is clicked.
      {...getFloatingProps({ onPointerDown: (event) => event.preventDefault() })}
      data-selector={selector}
      className="editor-suggestion-menu"
      role="listbox"
      aria-label={translate('pkg-editor:suggestionMenu.ariaLabel', 'Suggestions')}
    >
      {children({ items, selectedIndex, onSelect: select, query })}
    </div>
  )
  return portal ? createPortal(popup, document.body) : popup
}

/** Where an element stands in the viewport, kept up to date. */
function useElementRect(element: HTMLElement | null): DOMRect | null {
  const [rect, setRect] = useState<DOMRect | null>(null)

  useEffect(() => {
    if (!element) return
    const measure = () => setRect(element.getBoundingClientRect())
    const listening = new AbortController()
    const sizes = new ResizeObserver(measure)
    sizes.observe(element)
    window.addEventListener('resize', measure, listening)
    window.addEventListener('scroll', measure, { capture: true, signal: listening.signal })
    return () => {
      sizes.disconnect()
      listening.abort()
    }
  }, [element])

  return element && rect
}

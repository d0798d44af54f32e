import { isNodeSelection, type Editor } from '@tiptap/core'
import type { ImageOptions } from '@tiptap/extension-image'
import { Plugin } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { NodeViewWrapper, ReactNodeViewRenderer, type ReactNodeViewProps } from '@tiptap/react'
import { ImageDownIcon, ImageOffIcon } from 'lucide-react'
import { useEffect, useEffectEvent, useRef, useState, type MouseEvent as ReactMouseEvent } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { image } from '../../schema/nodes/image.ts'
import { fateOfPicture, guardedSourceAttribute, type PictureRules } from './image-source.ts'

const SIDES = ['left', 'right'] as const

interface Resize {
  side: (typeof SIDES)[number]
  startWidth: number
  startX: number
  /**
   * Missing until the pointer has left the place where it was pressed.
   */
  width?: number
}

interface ResizableImageViewProps {
  src: unknown
  rules: PictureRules
  alt?: string
  editor: Editor
  minWidth?: number
  maxWidth?: number
  align?: string
  /** The stored width. A resize overrides it only while it lasts. */
  initialWidth?: number
  onImageResize: (width: number) => void
}

function ResizableImageView({ src, alt = '', editor, minWidth = 96, maxWidth = 800, align = 'left', ...props }: ResizableImageViewProps) {
  // Holds the source that was clicked and not a mere flag, so another source in the same node has
  // to be asked for again.
  const [askedFor, setAskedFor] = useState<unknown>()
  const fate = src === askedFor ? 'shown' : fateOfPicture(src, props.rules)
  const container = useRef<HTMLDivElement>(null)
  const [isHovered, setIsHovered] = useState(false)
  const [resize, setResize] = useState<Resize>()
  const isResizing = resize !== undefined
  // During a drag the new width wins, and before the first move the stored one still holds.
  const width = resize?.width ?? props.initialWidth

  function startResize(side: Resize['side'], event: ReactMouseEvent) {
    event.preventDefault()
    // An image that measures 0 starts from a huge number, which widthAt then cuts down to the
    // widest allowed.
    setResize({ side, startWidth: container.current?.clientWidth || Number.MAX_VALUE, startX: event.clientX })
  }

  // An effect event sees the values of the latest render, so the window listeners can stay the
  // same through a whole drag.
  const widthAt = useEffectEvent(({ clientX }: MouseEvent) => {
    // A press without movement gives no width, and so a simple click on a handle stores nothing.
    if (!resize || clientX === resize.startX) return undefined
    // Both edges of a centred image move.
    const growth = (clientX - resize.startX) * (resize.side === 'right' ? 1 : -1) * (align === 'center' ? 2 : 1)
    // The first block stands for the width of the text. A centred image of 400 whose right handle
    // moves 30 to the right grows by 60 to 460. The upper limit is applied last, so in a column
    // narrower than minWidth the column wins.
    const widest = editor.view.dom.firstElementChild?.clientWidth || maxWidth
    return Math.round(Math.min(Math.max(resize.startWidth + growth, minWidth), widest))
  })

  const endResize = useEffectEvent((lastWidth: number | undefined) => {
    // The editor may have become read-only during the drag.
    if (lastWidth !== undefined && editor.isEditable) props.onImageResize(lastWidth)
    setResize(undefined)
  })

  // Depends on whether a resize runs and not on its state, which changes with each move and would
  // attach the listeners anew.
  useEffect(() => {
    if (!isResizing) return
    const listening = new AbortController()
    const follow = (event: MouseEvent) => {
      const width = widthAt(event)
      // Leaves an ended resize ended, should a move still arrive.
      setResize((current) => current && { ...current, width })
    }
    // On the window, because the pointer soon leaves the narrow handle.
    window.addEventListener('mousemove', follow, listening)
    window.addEventListener('mouseup', (event) => endResize(widthAt(event)), listening)
    return () => listening.abort()
  }, [isResizing])

  return (
    <NodeViewWrapper
      className="editor-image"
      data-align={align}
      data-width={width}
      contentEditable={false}
      onMouseEnter={() => setIsHovered(true)}
      onMouseLeave={() => setIsHovered(false)}
    >
      <div ref={container} className="editor-image-container" style={{ width }}>
        <div className="editor-image-content">
          {fate === 'shown' && <img className="editor-image-img" src={String(src)} alt={alt} contentEditable={false} draggable={false} />}
          {fate === 'asked' && (
            <button
              type="button"
              className="editor-image-withheld"
              title={translate('pkg-editor:imageView.load', 'Load this picture')}
              onClick={() => setAskedFor(src)}
            >
              <ImageDownIcon />
              {alt && <span>{alt}</span>}
              <span className="editor-image-address">{String(src)}</span>
            </button>
          )}
          {fate === 'withheld' && (
            <div className="editor-image-withheld" role="img" aria-label={alt}>
              <ImageOffIcon />
              {alt}
            </div>
          )}
          {(isHovered || isResizing) &&
            editor.isEditable &&
            SIDES.map((side) => (
              <div
                key={side}
                className={`editor-image-handle editor-image-handle-${side}`}
                onMouseDown={(event) => startResize(side, event)}
              />
            ))}
        </div>
      </div>
    </NodeViewWrapper>
  )
}

/**
 * A stored width of null, 0 or "abc" becomes undefined, so no width is set, while "320" becomes
 * 320. A missing alignment must be undefined and not null, or the default 'left' would not apply.
 */
function ImageNodeView({ node: { attrs }, editor, extension, updateAttributes }: ReactNodeViewProps) {
  return (
    <ResizableImageView
      src={attrs.src}
      rules={extension.options.pictures}
      alt={String(attrs.alt ?? '')}
      editor={editor}
      align={attrs['data-align'] ?? undefined}
      initialWidth={Number(attrs.width) || undefined}
      onImageResize={(width) => updateAttributes({ width })}
    />
  )
}

/** The editor selects, drags and drops the image. Every other event is the view's own, and so is a press on a handle. */
function isViewsOwn({ event: { type, target } }: { event: Event }): boolean {
  // The pattern matches beginnings: dragstart and drop go to the editor, while click and mouseup
  // stay here. A mousedown on a handle stays too, or the editor would act on the press that starts
  // a resize.
  return !/^(mousedown|drag|drop)/.test(type) || (target instanceof Element && target.matches('.editor-image-handle'))
}

/** A picture at the top of a note is selected from the start. Focused by a press, the browser would put a caret in its place. */
function focusOnSelectedNode(view: EditorView): void {
  // Returns nothing, so ProseMirror still handles the press afterwards.
  if (!view.hasFocus() && isNodeSelection(view.state.selection)) view.focus()
}

export const imageWithView = image.extend<ImageOptions & { pictures: PictureRules }>({
  addOptions() {
    // With no rules set, public https pictures show and no origin counts as the team's own.
    return { ...this.parent!(), pictures: {} }
  },
  addAttributes() {
    // The editor also draws the plain HTML form, for a moment, before the view takes over and after it has gone.
    return { ...this.parent?.(), src: guardedSourceAttribute(this.options.pictures) }
  },
  addProseMirrorPlugins() {
    // The parent's plugins are kept, as this method replaces the inherited one.
    return [...(this.parent?.() ?? []), new Plugin({ props: { handleDOMEvents: { mousedown: focusOnSelectedNode } } })]
  },
  addNodeView: () => ReactNodeViewRenderer(ImageNodeView, { stopEvent: isViewsOwn })
})

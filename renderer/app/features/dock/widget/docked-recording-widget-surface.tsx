import { useLayoutEffect, type ReactNode } from 'react'
import { createPortal } from 'react-dom'
import { useDockSlot } from '../../dock-state/dock-slot-context.ts'
import type { RecordingMarkState } from '../controls/recording-mark.tsx'
import { UnifiedCompactControls, type CompactControlAction } from '../controls/unified-compact-controls.tsx'

interface DockedRecordingWidgetSurfaceProps {
  expanded: boolean
  onExpandedChange: (expanded: boolean) => void
  markState: RecordingMarkState
  compactAction?: CompactControlAction
  secondaryAction?: CompactControlAction
  showTranscriptLabel?: boolean
  /** What is happening, in a word or two. The open dock has room for it beside the controls. */
  statusLabel?: string
  /** Null fits the content; without it the dock has its own height. */
  panelHeight?: number | null
  /** The panel. */
  children: ReactNode
}

/** Puts a state of the widget into the dock: its controls into the footer and, while it is expanded, its panel above them. */
export function DockedRecordingWidgetSurface({
  expanded,
  onExpandedChange,
  compactAction,
  statusLabel,
  panelHeight,
  children,
  ...controls
}: DockedRecordingWidgetSurfaceProps) {
  const { footerNode, panelNode, setHasRecording, setPanelHeight } = useDockSlot()

  useLayoutEffect(() => {
    setHasRecording(true)
    return () => setHasRecording(false)
  }, [setHasRecording])

  useLayoutEffect(() => {
    setPanelHeight(panelHeight)
    return () => setPanelHeight(undefined)
  }, [panelHeight, setPanelHeight])

  useHandedOnFocus(footerNode)

  const footer = (
    <div className="relative flex items-center">
      <UnifiedCompactControls {...controls} action={compactAction} expanded={expanded} onExpand={() => onExpandedChange(!expanded)} />
      {expanded && statusLabel && (
        // The status takes no room, or Stop would slide under the pointer that has just opened the panel.
        <p role="status" className="absolute left-full ml-2 w-max max-w-60 text-x-small text-secondary">
          {statusLabel}
        </p>
      )}
    </div>
  )
  return (
    <>
      {footerNode && createPortal(footer, footerNode)}
      {expanded && panelNode && createPortal(children, panelNode)}
    </>
  )
}

let hadFocus = false

/** Each state has buttons of its own. Whoever pressed one with the keyboard is still in the widget afterwards. */
function useHandedOnFocus(footer: HTMLElement | null): void {
  useLayoutEffect(() => {
    if (!footer) return undefined
    if (hadFocus) footer.querySelector('button')?.focus()
    return () => {
      hadFocus = footer.querySelector(':focus-visible') !== null
      // The next state is drawn in the same step, or there is none.
      queueMicrotask(() => (hadFocus = false))
    }
  }, [footer])
}

/*
 * Draws the dock as a column at the workspace's bottom: a prompt, a panel whose height is
 * animated, and a footer with the recording and chat slots. The mode decides between collapsed,
 * card and full page, while the slots are filled from outside. The panel stays mounted at height 0
 * and is made inert, so what lives in it keeps its state. Container and panel are measured too,
 * and the difference of their heights is reported as the bottom inset.
 */
import { m } from 'motion/react'
import { useLayoutEffect, useState, type ReactNode, type Ref } from 'react'
import { cn } from '#packages/ui/index.ts'
import {
  DOCK_CONTROL_RADIUS_CLASS,
  DOCK_FOOTER_GAP_PX,
  DOCK_MAX_WIDTH_CLASS,
  DOCK_PANEL_COLLAPSE_Y_PX,
  DOCK_PANEL_HEIGHT
} from '../../dock-state/dock-layout.ts'
import { DockBackdrop } from './dock-backdrop.tsx'
import { dockFade, dockPanelFade, dockSpring } from './dock-motion.ts'
import type { DockPresentationMode } from './dock-presentation-mode.ts'
import { observeSizes } from './observe-sizes.ts'

/** The card reaches a little below the controls that stand in it. */
const CARD_OVERHANG_PX = 4

interface DockShellProps {
  isHidden: boolean
  /**
   * Apart from the data attribute, the shell tells three cases apart: 'none' is collapsed,
   * 'chat-full' takes the whole workspace, and any other value is an open card.
   */
  mode: DockPresentationMode
  /** Told how many pixels the dock covers at the bottom of the workspace while it is collapsed. */
  onBottomInsetChange: (pixels: number) => void
  /**
   * Spans the panel and the footer but not the prompt, so a containment check against it counts a
   * press on the prompt as outside.
   */
  shellRef: Ref<HTMLDivElement>
  panel: ReactNode
  /** Null fits the content. */
  panelHeight?: number | null
  promptSlot?: ReactNode
  recordingSlot?: ReactNode
  chatSlot?: ReactNode
}

/** The dock's form: a footer of controls that grows into a card with a panel, or into the whole workspace. */
export function DockShell({
  isHidden,
  mode,
  onBottomInsetChange,
  shellRef,
  panel,
  panelHeight = DOCK_PANEL_HEIGHT,
  promptSlot,
  recordingSlot,
  chatSlot
}: DockShellProps) {
  // Elements are held in state instead of refs, because attaching one must render again: the
  // measuring effect and the backdrop both wait until theirs exist.
  const [container, setContainer] = useState<HTMLElement | null>(null)
  const [panelElement, setPanelElement] = useState<HTMLElement | null>(null)
  const [chatElement, setChatElement] = useState<HTMLElement | null>(null)
  const isExpanded = mode !== 'none'
  const isFullPage = mode === 'chat-full'
  const hasFooter = Boolean(recordingSlot || chatSlot)

  // A layout effect, so the first inset is reported before the browser paints. The callback is a
  // dependency and must keep its identity: a new one on each render would report 0 and measure
  // again every time.
  useLayoutEffect(() => {
    if (!container || !panelElement || isFullPage) return undefined
    const heightOf = (element: Element) => element.getBoundingClientRect().height
    // Taking the panel off keeps the number steady while it springs open. A container of 460 with
    // a panel of 400 gives 60, the same as 60 and 0 when closed. The prompt and the container's
    // padding count in.
    const report = () => onBottomInsetChange(Math.max(0, Math.round(heightOf(container) - heightOf(panelElement))))
    const stop = observeSizes([container, panelElement], report)
    return () => {
      stop()
      onBottomInsetChange(0)
    }
  }, [container, panelElement, isFullPage, onBottomInsetChange])

  // The panel's height goes to 0 when closed. Open, an undefined panelHeight has become
  // DOCK_PANEL_HEIGHT through the parameter's default, while null falls through to 'auto'.
  return (
    <div
      ref={setContainer}
      hidden={isHidden}
      className={cn(
        'absolute inset-x-0 bottom-0 flex max-h-full flex-col items-center justify-end px-4',
        // Notices keep clear of it.
        isFullPage ? 'pointer-events-auto top-0 bg-primary' : '[anchor-name:--dock]',
        // In a narrow window a note's toolbar takes the bottom edge.
        hasFooter && 'pb-4 max-[480px]:pb-11'
      )}
    >
      {!isFullPage && container && chatElement && <DockBackdrop container={container} chatSlot={chatElement} />}
      {!isFullPage && <div className="relative mb-3 shrink-0 *:pointer-events-auto empty:hidden">{promptSlot}</div>}
      <div
        ref={shellRef}
        data-testid="dock-shell"
        data-dock-mode={isHidden ? undefined : mode}
        data-state={isExpanded ? 'expanded' : 'collapsed'}
        className={cn(
          'relative flex min-h-0 w-full flex-col',
          isFullPage ? 'h-full' : DOCK_MAX_WIDTH_CLASS,
          isExpanded && 'pointer-events-auto'
        )}
      >
        {!isFullPage && <CardLayer isExpanded={isExpanded} className="bg-primary shadow-lg" />}
        <m.div
          ref={setPanelElement}
          aria-hidden={!isExpanded}
          inert={!isExpanded}
          initial={false}
          animate={{ height: isExpanded ? (panelHeight ?? 'auto') : 0 }}
          transition={dockSpring}
          className={cn('relative min-h-0 overflow-clip', isFullPage && 'flex-1')}
        >
          <m.div
            initial={isFullPage && { opacity: 0, y: DOCK_PANEL_COLLAPSE_Y_PX }}
            animate={isExpanded ? { opacity: 1, y: 0 } : { opacity: 0, y: DOCK_PANEL_COLLAPSE_Y_PX }}
            transition={{ opacity: dockPanelFade(isExpanded ? 'in' : 'out'), y: dockSpring }}
            className={cn(panelHeight !== null && 'h-full')}
          >
            {panel}
          </m.div>
        </m.div>
        <div
          hidden={!hasFooter}
          className={cn(
            'relative mx-auto flex w-full shrink-0 items-end justify-center',
            !isFullPage && '[anchor-name:--dock-controls]',
            DOCK_MAX_WIDTH_CLASS
          )}
        >
          <RecordingSlot isExpanded={isExpanded} isAlone={!chatSlot}>
            {recordingSlot}
          </RecordingSlot>
          {chatSlot && (
            <div
              ref={setChatElement}
              className={cn(
                'pointer-events-auto min-w-0 flex-1',
                DOCK_CONTROL_RADIUS_CLASS,
                isFullPage ? 'shadow-lg' : isExpanded ? 'px-1' : 'shadow-md'
              )}
            >
              {chatSlot}
            </div>
          )}
        </div>
        {!isFullPage && <CardLayer isExpanded={isExpanded} className="border" />}
      </div>
    </div>
  )
}

/** The card is drawn in two layers, its ground under the content and its outline over it. */
function CardLayer({ isExpanded, className }: { isExpanded: boolean; className: string }) {
  // The outline lies over the content, so the layers let pointer events through; otherwise it
  // would swallow presses meant for the controls below.
  return (
    <m.div
      aria-hidden
      initial={false}
      animate={isExpanded ? { opacity: 1, bottom: -CARD_OVERHANG_PX } : { opacity: 0, bottom: 0 }}
      transition={{ opacity: dockFade, bottom: dockSpring }}
      className={cn('pointer-events-none absolute inset-x-0 top-0', DOCK_CONTROL_RADIUS_CLASS, className)}
    />
  )
}

/**
 * Stays mounted without children, since its width needs an element to run between 0 and its
 * natural size. The gap is added just when the chat slot stands beside it, so that a lone slot is
 * centred without an offset.
 */
function RecordingSlot({ isExpanded, isAlone, children }: { isExpanded: boolean; isAlone: boolean; children: ReactNode }) {
  const isPresent = Boolean(children)
  return (
    <m.div
      data-state={isPresent ? 'present' : 'absent'}
      aria-hidden={!isPresent}
      inert={!isPresent}
      initial={false}
      animate={{ width: isPresent ? 'auto' : 0, marginRight: isPresent && !isAlone ? DOCK_FOOTER_GAP_PX : 0 }}
      transition={dockSpring}
      className={cn(
        // Where the animations are loaded just as it appears, they can leave it invisible.
        'pointer-events-auto shrink-0 transition-opacity data-[state=absent]:opacity-0',
        DOCK_CONTROL_RADIUS_CLASS,
        isPresent && !isExpanded && 'shadow-md'
      )}
    >
      {children}
    </m.div>
  )
}

/*
 * Keeps the DOM nodes and flags through which the dock and the features drawn in it find each
 * other. A node is registered through a callback ref, so its coming or going renders the context's
 * readers anew, with null once it is gone.
 */
import { useMemo, useState, type ReactNode } from 'react'
import { DockSlotContext, type DockSlotValue } from '../../dock-state/dock-slot-context.ts'

export function DockSlotProvider({ children }: { children: ReactNode }) {
  const [footerNode, registerFooterNode] = useState<HTMLElement | null>(null)
  const [panelNode, registerPanelNode] = useState<HTMLElement | null>(null)
  const [composerNode, registerComposerNode] = useState<HTMLElement | null>(null)
  const [hasRecording, setHasRecording] = useState(false)
  const [isChatExpanded, setChatExpanded] = useState(false)
  const [composerShortcut, setComposerShortcut] = useState<DockSlotValue['composerShortcut']>(null)
  const [panelHeight, setPanelHeight] = useState<DockSlotValue['panelHeight']>()
  // The setters are left out of the dependencies, as React keeps them the same for the component's
  // life.
  const slot = useMemo(
    () => ({
      footerNode,
      panelNode,
      composerNode,
      hasRecording,
      isChatExpanded,
      composerShortcut,
      panelHeight,
      registerFooterNode,
      registerPanelNode,
      registerComposerNode,
      setHasRecording,
      setChatExpanded,
      setComposerShortcut,
      setPanelHeight
    }),
    [footerNode, panelNode, composerNode, hasRecording, isChatExpanded, composerShortcut, panelHeight]
  )
  return <DockSlotContext value={slot}>{children}</DockSlotContext>
}

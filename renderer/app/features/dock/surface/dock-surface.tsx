/*
 * Works out the dock's mode from the path, the meeting in the route and the mode stored for that
 * scope, and fills DockShell's slots accordingly. The nodes it registers in the slot context offer
 * places for the recording's footer, its panel and the chat's composer. Mode and scope also go to
 * useDockChat and useCloseOnOutsidePress, which write back to the dock's store, and the next
 * render follows from there.
 */
import { useLocation } from '@tanstack/react-router'
import { MessageCircle } from 'lucide-react'
import { useEffect, useMemo, useRef } from 'react'
import { Button, cn } from '#packages/ui/index.ts'
import { DOCK_CONTROL_MIN_HEIGHT_CLASS } from '../../dock-state/dock-layout.ts'
import { useDockSlot } from '../../dock-state/dock-slot-context.ts'
import { getDockMode, GLOBAL_DOCK_SCOPE, useDockStore, type DockScope } from '../../dock-state/dock-store.ts'
import { isLookupableMeetingId, useCurrentRouteMeetingId } from '../../meeting-records/meeting-route-id.ts'
import { DockSummaryPrompt } from '../summary/dock-summary-prompt.tsx'
import type { RecordingWidgetState } from '../widget/widget-state.ts'
import { DockChatArea } from './dock-chat-area.tsx'
import { isDockChatExpanded, resolveDockPresentationMode } from './dock-presentation-mode.ts'
import { DockShell } from './dock-shell.tsx'
import { openDockChat } from './open-dock-chat.ts'
import { useCloseOnOutsidePress } from './use-close-on-outside-press.ts'
import { useDockChat } from './use-dock-chat.ts'

const HIDDEN_PREFIXES = ['/settings', '/onboarding']
const FULL_PAGE_CHAT_PATH = '/conversations'

interface DockSurfaceProps {
  widgetKind: RecordingWidgetState['kind']
  onBottomInsetChange: (pixels: number) => void
}

/** Decides what the dock shows on the open page, and lends its places to the widget and the chat. */
export function DockSurface({ widgetKind, onBottomInsetChange }: DockSurfaceProps) {
  const path = useLocation({ select: ({ pathname }) => pathname })
  const meetingId = useCurrentRouteMeetingId()
  // The effects here and in the hooks depend on this object, so it must stay the same while the
  // meeting does; a fresh one on each render would set the listeners up again every time.
  const scope = useMemo((): DockScope => (meetingId ? { kind: 'meeting', meetingId } : GLOBAL_DOCK_SCOPE), [meetingId])
  const { hasRecording, panelHeight, registerFooterNode, registerPanelNode, registerComposerNode } = useDockSlot()
  const storedMode = useDockStore((dock) => getDockMode(dock, scope))
  // A panel with nothing in it stays shut, as while the meeting is loading.
  const canShowStoredMode = storedMode !== 'recording' || hasRecording
  const isHidden = HIDDEN_PREFIXES.some((prefix) => path.startsWith(prefix))
  // The chat's own page wins over what is stored. Elsewhere a stored 'recording' without a
  // recording gives 'none', but the store is left as it is, so the panel opens by itself once
  // hasRecording turns true.
  const mode = resolveDockPresentationMode(path === FULL_PAGE_CHAT_PATH, canShowStoredMode && !isHidden ? storedMode : 'none')
  const isRecordingOpen = mode === 'recording'
  const shell = useRef<HTMLDivElement>(null)

  useEffect(() => useDockStore.getState().setActiveScope(scope), [scope])
  useDockChat({ mode, scope, widgetKind })
  useCloseOnOutsidePress(mode === 'chat' || isRecordingOpen, scope, shell)

  // With the transcript open, a button stands in for the composer. The composer's place unmounts
  // then, which registers null; opening the chat mounts it again, and useComposerFocus waits for
  // that node.
  const chatSlot = isRecordingOpen ? (
    <TranscriptChatButton onClick={() => openDockChat(scope, 'dock')} />
  ) : (
    <div ref={registerComposerNode} className={cn(DOCK_CONTROL_MIN_HEIGHT_CLASS, isDockChatExpanded(mode) && 'empty:min-h-0')} />
  )
  // Both places in the panel stay mounted, and the mode hides one or both. The undefined height
  // for the chat picks the shell's default.
  return (
    <DockShell
      // The chats live on in there: an answer goes on arriving, and a question that failed can be asked again.
      isHidden={isHidden}
      mode={mode}
      shellRef={shell}
      onBottomInsetChange={onBottomInsetChange}
      panelHeight={isRecordingOpen ? panelHeight : undefined}
      promptSlot={
        isLookupableMeetingId(meetingId) && (
          <DockSummaryPrompt key={meetingId} meetingId={meetingId} isCaptureLive={widgetKind === 'live'} />
        )
      }
      recordingSlot={hasRecording && !isHidden && !isDockChatExpanded(mode) && <div ref={registerFooterNode} />}
      chatSlot={!isHidden && chatSlot}
      panel={
        <>
          <div ref={registerPanelNode} hidden={!isRecordingOpen} className="h-full" />
          <DockChatArea mode={mode} routeScope={scope} />
        </>
      }
    />
  )
}

function TranscriptChatButton({ onClick }: { onClick: () => void }) {
  return (
    <div className={cn('flex items-center justify-end pr-2', DOCK_CONTROL_MIN_HEIGHT_CLASS)}>
      <Button variant="outline" size="sm" onClick={onClick} className="rounded-full">
        <MessageCircle aria-hidden />
        Ask Kiroa
      </Button>
    </div>
  )
}

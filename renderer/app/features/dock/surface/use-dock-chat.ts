import { useEffect, useEffectEvent } from 'react'
import { shortcutKey } from '#packages/shortcut-key/shortcut-key.ts'
import { useSession } from '../../../base/session/session-provider.tsx'
import { useAskKiroaPanelStore } from '../../chat-state/ask-kiroa-panel-store.ts'
import { useChatInstanceStore } from '../../chat-state/chat-instance-store.ts'
import { selectActiveInstance } from '../../chat-state/chat-instances.ts'
import { composerKeys } from '../../chat-state/composer-keys.ts'
import { loadUnsentWords } from '../../chat-state/unsent-words.ts'
import { useDockSlot } from '../../dock-state/dock-slot-context.ts'
import { useDockStore, type DockScope } from '../../dock-state/dock-store.ts'
import { useMeetingChatIndexStore } from '../../chat-state/meeting-chat-index-store.ts'
import { returnToOpenNote } from '../../notes/editing/type-ahead.ts'
import { useIsNativeCaptureActiveFor } from '../../recording/state/native-capture.ts'
import type { RecordingWidgetState } from '../widget/widget-state.ts'
import { activateChatOf, resolveAskKiroaActivationScope } from './chat-scopes.ts'
import { resolveComposerShortcut } from './composer-shortcut.ts'
import { isDockChatExpanded, type DockPresentationMode } from './dock-presentation-mode.ts'
import { openDockChat } from './open-dock-chat.ts'

interface DockPlace {
  mode: DockPresentationMode
  scope: DockScope
  widgetKind: RecordingWidgetState['kind']
}

/** Has the dock's chat follow the page, and open and close at the keys' word. */
export function useDockChat({ mode, scope, widgetKind }: DockPlace): void {
  const { composerNode, setChatExpanded, setComposerShortcut } = useDockSlot()
  const isExpanded = isDockChatExpanded(mode)
  const isFullPageRoute = mode === 'chat-full'

  useChatOfPage(scope, isFullPageRoute)
  useChatOfRecording(scope, isExpanded)
  useComposerFocus(isExpanded, composerNode)
  useChatKeys(mode, scope)
  useEffect(() => setChatExpanded(isExpanded), [isExpanded, setChatExpanded])
  useEffect(() => {
    setComposerShortcut(isFullPageRoute ? null : resolveComposerShortcut(widgetKind))
  }, [isFullPageRoute, widgetKind, setComposerShortcut])
}

function useChatOfPage(routeScope: DockScope, isFullPageRoute: boolean): void {
  const { user, organization_id } = useSession().session
  const identity = `${organization_id}:${user.id}`
  useEffect(() => {
    useMeetingChatIndexStore.getState().initializeIdentity(identity)
    loadUnsentWords(identity)
  }, [identity])

  const storedScope = useAskKiroaPanelStore((panel) => panel.historyScope)
  const hasActiveInstance = useChatInstanceStore((chats) => Boolean(selectActiveInstance(chats)))
  const scope = resolveAskKiroaActivationScope({ isFullPageRoute, hasActiveInstance, storedScope, routeScope })
  useEffect(() => {
    if (scope) activateChatOf(scope)
  }, [scope])
}

/** A meeting has its quick chat while it is recorded. The closed dock changes over at once; an open chat is not taken away. */
function useChatOfRecording(scope: DockScope, isExpanded: boolean): void {
  const isLive = useIsNativeCaptureActiveFor(scope.kind === 'meeting' ? scope.meetingId : undefined)
  const changeOver = useEffectEvent(() => {
    if (!isExpanded && scope.kind === 'meeting') activateChatOf(scope)
  })
  useEffect(() => changeOver(), [isLive])
}

/** Command+. or Control+. opens and closes the chat, and Escape closes it. */
function useChatKeys(mode: DockPresentationMode, scope: DockScope): void {
  useEffect(() => {
    const close = () => {
      useDockStore.getState().setMode(scope, 'none')
      // Whoever leaves the chat goes on with the note. Where there is none, the keys are the page's again, such as the search's.
      if (!returnToOpenNote() && document.activeElement instanceof HTMLElement) document.activeElement.blur()
    }
    const onKeyDown = (event: KeyboardEvent) => {
      // A note takes the same key to raise selected text, and an input method takes Escape to drop a word.
      if (event.defaultPrevented || event.isComposing) return
      if ((event.metaKey || event.ctrlKey) && shortcutKey(event) === '.') {
        event.preventDefault()
        if (isDockChatExpanded(mode)) return close()
        openDockChat(scope, 'shortcut')
      } else if (event.key === 'Escape' && mode === 'chat' && !useAskKiroaPanelStore.getState().isHistoryOpen) {
        // Or the same key would also leave the meeting's page.
        event.preventDefault()
        close()
      }
    }
    addEventListener('keydown', onKeyDown)
    return () => removeEventListener('keydown', onKeyDown)
  }, [mode, scope])
}

/** Gives the keyboard to the composer of a chat that was opened to write in. Its text area may come only later. */
function useComposerFocus(isExpanded: boolean, composerNode: HTMLElement | null): void {
  const isWanted = useDockStore((dock) => dock.isComposerWanted)
  useEffect(() => {
    const settle = () => useDockStore.setState({ isComposerWanted: false })
    if (isWanted && !isExpanded) {
      composerKeys.drop()
      return settle()
    }
    if (!isWanted || !composerNode) return undefined
    const focus = () => {
      const textArea = composerNode.querySelector('textarea')
      if (!textArea) return
      composerKeys.handTo(textArea)
      settle()
    }
    const changes = new MutationObserver(focus)
    changes.observe(composerNode, { subtree: true, childList: true })
    focus()
    return () => changes.disconnect()
  }, [isWanted, isExpanded, composerNode])
}

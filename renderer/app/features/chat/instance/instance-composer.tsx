/*
 * Puts a chat's composer in the dock's footer or, without one, where the chat is drawn. The
 * settings go to the shell in both cases, and the input is drawn here only if the dock has no node
 * for it. The connected input adds what the shell and the dock know: the field's name, a question
 * held back during loading, and a shortcut.
 */
import { Mail, Sparkles } from 'lucide-react'
import { useLayoutEffect, useMemo } from 'react'
import { useOptionalDockSlot } from '../../dock-state/dock-slot-context.ts'
import { returnWords } from '../../chat-state/unsent-words.ts'
import { ChatInput } from '../composer/chat-input.tsx'
import { useChatShell } from './chat-shell.ts'
import type { ComposerSettings } from './composer-settings.ts'

/** A chat's composer: in the dock's footer where there is one, else here. */
export function InstanceComposer({ onSend, onStop, isStreaming, disabled, placeholder, meetingContext }: ComposerSettings) {
  const { setDockComposer } = useChatShell()
  const isInDock = Boolean(useOptionalDockSlot()?.composerNode)
  // A new object at each render would make the effect below clear and set the dock's composer
  // every time.
  const settings = useMemo(
    () => ({ onSend, onStop, isStreaming, disabled, placeholder, meetingContext }),
    [onSend, onStop, isStreaming, disabled, placeholder, meetingContext]
  )
  useLayoutEffect(() => {
    setDockComposer(settings)
    // When the chat goes, the dock must not keep a composer whose functions belong to it.
    return () => setDockComposer(null)
  }, [settings, setDockComposer])
  return isInDock ? null : <ConnectedChatInput {...settings} />
}

/** The composer with what the dock adds to it. */
export function ConnectedChatInput(settings: ComposerSettings) {
  const { composerName, inputAppearance, heldPrompt, holdPrompt } = useChatShell()
  // Runs only as onStop while a question is held, so heldPrompt is not null here. The words go
  // back to the composer's field.
  const takeBack = () => {
    holdPrompt(null)
    returnWords(composerName, heldPrompt!)
  }
  const slot = useOptionalDockSlot()
  // The shortcut sends its prompt straight through onSend, so a disabled composer does not offer
  // it.
  const offer = settings.disabled ? null : slot?.composerShortcut
  return (
    <ChatInput
      {...settings}
      name={composerName}
      takesLostFocus={slot?.isChatExpanded}
      appearance={inputAppearance}
      isStreaming={settings.isStreaming || heldPrompt !== null}
      // A question that waits for its chat to load has gone nowhere yet.
      onStop={heldPrompt === null ? settings.onStop : takeBack}
      showMeetingContext={slot?.isChatExpanded ?? true}
      shortcut={
        offer ? { label: offer.label, icon: offer.id === 'prepare' ? Sparkles : Mail, onClick: () => settings.onSend(offer.prompt) } : null
      }
    />
  )
}

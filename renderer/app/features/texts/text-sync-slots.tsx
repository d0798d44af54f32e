import { lazy, Suspense, type ComponentType } from 'react'
import { useImessageSettingsVisibility } from './use-imessage-settings-visibility.ts'

/** A piece of the text sync on a page of another feature. Its script is loaded only where the text sync shows. */
export function whileTextSyncShows<Props extends object>(load: () => Promise<ComponentType<Props>>): ComponentType<Props> {
  const Piece = lazy(async () => ({ default: await load() }))
  return function TextSyncSlot(props) {
    if (!useImessageSettingsVisibility().isVisible) return null
    return (
      <Suspense>
        <Piece {...props} />
      </Suspense>
    )
  }
}

export const ImessageSetupNavItem = whileTextSyncShows(
  async () => (await import('./setup/imessage-setup-nav-item.tsx')).ImessageSetupNavItem
)
export const ImessageSetupPrompt = whileTextSyncShows(async () => (await import('./setup/imessage-setup-prompt.tsx')).ImessageSetupPrompt)
export const SyncChatPromptCards = whileTextSyncShows(
  async () => (await import('./prompts/sync-chat-prompt-cards.tsx')).SyncChatPromptCards
)

const Toasts = lazy(async () => ({ default: (await import('./prompts/sync-chat-prompt-toasts.tsx')).SyncChatPromptToasts }))

/** Listens on every Mac, since an alert can come before it is known whether the text sync shows. */
export function SyncChatPromptToasts() {
  if (window.desktopBridge.platform === 'win32') return null
  return (
    <Suspense>
      <Toasts />
    </Suspense>
  )
}

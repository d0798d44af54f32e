/*
 * Subscribes to two events of the desktop bridge and turns them into a navigation or an opened
 * chat panel.
 */
import { useNavigate } from '@tanstack/react-router'
import { useEffect } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { toast } from '#packages/ui/index.ts'
import { useAskKiroaPanelStore } from '../../features/chat-state/ask-kiroa-panel-store.ts'
import { useChatInstanceStore } from '../../features/chat-state/chat-instance-store.ts'
import { detach } from '../../base/error-reporting/detach.ts'

/** Opens what the user has chosen outside the window: the settings from a menu, a chat from its notice. */
export function useMainProcessRequests(path: string): void {
  const navigate = useNavigate()
  // What `onOpen` returns becomes the effect's cleanup, so the arrow must go on returning it.
  useEffect(() => window.desktopBridge.settings.onOpen(() => detach(navigate({ to: '/settings' }), 'open the settings')), [navigate])
  // The handler closes over `path`, so it is subscribed anew after a change of page; otherwise the
  // panel would get an outdated `originPath`.
  useEffect(
    () =>
      window.desktopBridge.chat.onFocusAndOpenPanel(({ chatId }) => {
        useAskKiroaPanelStore.getState().open({ scope: { kind: 'global' }, originPath: path })
        // The panel is open already, so a refused chat leaves it open with the toast.
        if (useChatInstanceStore.getState().openChatInInstance(chatId)) return
        toast({
          title: translate('desktop:chat.tooManyActive.title', 'Too many active chats'),
          description: translate('desktop:chat.tooManyActive.description', 'Close or finish a running chat before opening another.')
        })
      }),
    [path]
  )
}

import { expect, it, vi } from 'vitest'
import type { AppWindow } from '#native/shell/app-window.ts'
import { pageChannels } from '#native/shell/page-channels.ts'
import type { Page } from '#native/shell/page.ts'
import { setCurrentMainWindow } from '../../core/main-window/current-main-window.ts'
import { ChatCompletionAdapter } from './chat-completion-adapter.ts'
import { registerChatNotificationHandlers } from './chat-notification-handlers.ts'

const send = vi.fn()
const page = { send } as unknown as Page
const click = (notificationId: unknown) =>
  pageChannels.post({ page }, 'notification-window:action', [{ notificationId, actionId: 'open_chat' }])

it('opens the chat of a notice in the main window there is at that time', async () => {
  registerChatNotificationHandlers()
  const notify = vi.fn<(notice: { id: string }) => void>()
  const adapter = new ChatCompletionAdapter(notify)
  adapter.emit('too early', 'Answer', 'Yes')
  adapter.start()
  adapter.emit('team:42', 'Answer', 'Yes')
  expect(notify).toHaveBeenCalledOnce()
  const [{ id }] = notify.mock.lastCall!

  click(id)
  setCurrentMainWindow({ page } as AppWindow)
  for (const foreign of [id.replace('chat', 'cat'), 'chat-completion:', 'chat-completion::5', 'chat-completion:team', 7, undefined])
    click(foreign)
  expect(send).not.toHaveBeenCalled()
  click(id)
  expect(send.mock.calls).toEqual([['chat:focus-and-open-panel', { chatId: 'team:42' }]])
  expect(await pageChannels.invoke({ page }, 'chat:notify-completion', [{}])).toBeUndefined()
})

import type { ComponentProps } from 'react'
import type { ChatInput } from '../composer/chat-input.tsx'

/** What a chat says about its composer. The functions and the meeting must keep their identity. */
export interface ComposerSettings extends Pick<
  ComponentProps<typeof ChatInput>,
  'onSend' | 'onStop' | 'isStreaming' | 'disabled' | 'placeholder' | 'meetingContext'
> {}

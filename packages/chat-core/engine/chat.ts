import { AbstractChat, type ChatInit } from 'ai'
import type { UIMessage } from '../model/index.ts'
import { ObservableChatState } from './observable-chat-state.ts'

/** The chat engine over a conversation that the page can watch. */
export class Chat extends AbstractChat<UIMessage> {
  readonly '~registerMessagesCallback': ObservableChatState['~registerMessagesCallback']
  readonly '~registerStatusCallback': ObservableChatState['~registerStatusCallback']
  readonly '~registerErrorCallback': ObservableChatState['~registerErrorCallback']

  constructor({ messages, ...init }: ChatInit<UIMessage>) {
    const state = new ObservableChatState(messages)
    super({ ...init, state })
    this['~registerMessagesCallback'] = state['~registerMessagesCallback']
    this['~registerStatusCallback'] = state['~registerStatusCallback']
    this['~registerErrorCallback'] = state['~registerErrorCallback']

    // Asked to resume in the middle of a reply, the engine would break that reply off and call itself ready.
    const { resumeStream } = this
    this.resumeStream = async (options) => {
      if (this.status !== 'submitted' && this.status !== 'streaming') await resumeStream(options)
    }
  }
}

/*
 * Holds the messages, status and error of one conversation. Each setter stores its value first and
 * then runs the callbacks registered for that field. Pushing, popping and replacing all go through
 * the messages setter, so one edit gives one new array and one notification. Callbacks receive no
 * arguments: a reader registers and then reads the getter again.
 */
import type { ChatState, ChatStatus } from 'ai'
import throttle from 'throttleit'
import type { UIMessage } from '../model/index.ts'
import { cloneUIMessage } from './clone-message.ts'

type Callbacks = Set<() => void>

/** The conversation that the engine writes and the page draws. Each change makes a new list; untouched messages stay the same objects. */
export class ObservableChatState implements ChatState<UIMessage> {
  #messages: UIMessage[]
  #status: ChatStatus = 'ready'
  #error: Error | undefined
  readonly #messagesCallbacks: Callbacks = new Set()
  readonly #statusCallbacks: Callbacks = new Set()
  readonly #errorCallbacks: Callbacks = new Set()

  constructor(messages: UIMessage[] = []) {
    // The starting list is kept as it was passed, with no copy and no notification; the first
    // assignment puts a copy in its place.
    this.#messages = messages
  }

  get messages(): UIMessage[] {
    return this.#messages
  }

  set messages(messages: UIMessage[]) {
    this.#messages = [...messages]
    notify(this.#messagesCallbacks)
  }

  get status(): ChatStatus {
    return this.#status
  }

  set status(status: ChatStatus) {
    this.#status = status
    notify(this.#statusCallbacks)
  }

  get error(): Error | undefined {
    return this.#error
  }

  set error(error: Error | undefined) {
    this.#error = error
    notify(this.#errorCallbacks)
  }

  pushMessage = (message: UIMessage): void => {
    this.messages = [...this.#messages, message]
  }

  popMessage = (): void => {
    this.messages = this.#messages.slice(0, -1)
  }

  replaceMessage = (index: number, message: UIMessage): void => {
    // The clone separates the stored message from the caller's object, which may go on changing.
    this.messages = this.#messages.toSpliced(index, 1, cloneUIMessage(message))
  }

  snapshot = cloneUIMessage

  '~registerMessagesCallback' = (onChange: () => void, throttleWaitMs?: number): (() => void) =>
    register(this.#messagesCallbacks, throttleWaitMs ? throttle(onChange, throttleWaitMs) : onChange)

  '~registerStatusCallback' = (onChange: () => void): (() => void) => register(this.#statusCallbacks, onChange)

  '~registerErrorCallback' = (onChange: () => void): (() => void) => register(this.#errorCallbacks, onChange)
}

function register(callbacks: Callbacks, callback: () => void): () => void {
  callbacks.add(callback)
  // With a throttle, the set holds the wrapper and not the caller's function, so removal works
  // only through this closure.
  return () => void callbacks.delete(callback)
}

function notify(callbacks: Callbacks): void {
  // Runs synchronously in order of registration; a callback that throws stops the later ones and
  // the assignment's caller gets the error.
  for (const callback of callbacks) callback()
}

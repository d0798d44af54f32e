import type {
  EventChannel,
  EventChannels,
  InvokeAnswer,
  InvokeArguments,
  InvokeChannel,
  SendArguments,
  SendChannel
} from './channel-contract.ts'

/**
 * What the desktop shell hands to a window's bridge script: its way to the main process.
 * Only data crosses, as a copy, and an argument that is undefined here is undefined there.
 */
export interface BridgeShell {
  readonly hostPlatform: string
  /** Fails with the message of the handler that failed. */
  readonly invoke: <C extends InvokeChannel>(channel: C, ...args: InvokeArguments<C>) => Promise<InvokeAnswer<C>>
  readonly send: <C extends SendChannel>(channel: C, ...args: SendArguments<C>) => void
  /** Adds a listener, also when the same function listens already, and returns what removes exactly that one. */
  readonly on: <C extends EventChannel>(channel: C, listener: EventChannels[C]) => () => void
}

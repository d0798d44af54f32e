import { expectTypeOf, it } from 'vitest'
import type { EventChannel, InvokeChannel, SendChannel } from './channel-contract.ts'
import type { ChannelName } from './ipc-channels.ts'

// These hold or fail when the room is type-checked.
it('gives every channel of the table its one kind', () => {
  expectTypeOf<InvokeChannel | SendChannel | EventChannel>().toEqualTypeOf<Exclude<ChannelName, 'diagnostics:get-recent-requests'>>()
  expectTypeOf<InvokeChannel & (SendChannel | EventChannel)>().toBeNever()
  // The nub's wish for a new note is passed on to the main window under the same name.
  expectTypeOf<SendChannel & EventChannel>().toEqualTypeOf<'recording-nub:create-note'>()
})

import { refuseCalls } from '../channels/refuse-calls.ts'

export function registerNoteDraftHandlers(): void {
  refuseCalls('note-draft')
}

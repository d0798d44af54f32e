import { refuseCalls } from '../channels/refuse-calls.ts'

export function registerShellHandlers(): void {
  refuseCalls('shell')
  refuseCalls('api')
}

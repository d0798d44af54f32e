import { refuseCalls } from '../channels/refuse-calls.ts'

export function registerSettingsHandlers(): void {
  for (const area of ['settings', 'permissions', 'preferences']) refuseCalls(area)
}

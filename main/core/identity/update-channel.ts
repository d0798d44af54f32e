import type { UpdateChannel } from '#shared/updates/update-status.ts'
import { APP_ID } from './app-identity.ts'

export const BUILT_UPDATE_CHANNEL = resolveBuiltUpdateChannel(APP_ID)

/** The channel that a build was made for. */
export function resolveBuiltUpdateChannel(appId: string): UpdateChannel {
  const segments = appId.split('.')
  if (segments.includes('pr')) return 'preview'
  return segments.includes('canary') ? 'canary' : 'latest'
}

/** The feed that the update client reads for a channel. */
export function resolveUpdaterFeedChannel(channel: UpdateChannel): 'latest' | 'canary' {
  return channel === 'canary' ? 'canary' : 'latest'
}

/** The channel in force: what the user chose, unless the build leaves no choice or the user never made one. */
export function resolveEffectiveUpdateChannel(choice: {
  builtChannel: UpdateChannel
  storedChannel: UpdateChannel
  overridden: boolean
}): UpdateChannel {
  if (choice.builtChannel === 'preview') return 'preview'
  if (choice.builtChannel === 'canary' && !choice.overridden) return 'canary'
  return choice.storedChannel
}

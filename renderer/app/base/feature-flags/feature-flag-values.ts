import type { JsonType, PostHog } from 'posthog-js'
import { detach } from '../error-reporting/detach.ts'
import { readStoredJson, storeText } from '../storage/page-storage.ts'
import { FeatureFlag } from './feature-flag.ts'

const RETRY_DELAY_MS = 30_000
const STORAGE_KEY = 'feature-flags'

interface FlagValue {
  isEnabled: boolean
  payload: JsonType | undefined
}

type FlagValues = ReadonlyMap<FeatureFlag, FlagValue>

/**
 * The flags of whoever is signed in; undefined until they have come, and none of them where they can't be had now. Those from before a
 * reload hold on, be it through an outage.
 */
let values = restoreValues()
const listeners = new Set<() => void>()
let latestLoad = 0
let isLoading = true

export function getFeatureFlagValues(): FlagValues | undefined {
  return values
}

export function subscribeToFeatureFlags(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export function setFeatureFlagValues(next: FlagValues | undefined): void {
  values = next
  storeText(sessionStorage, STORAGE_KEY, JSON.stringify(next && [...next]) ?? '')
  for (const listener of listeners) listener()
}

/** Nobody has to wait for them. */
export function goOnWithoutFeatureFlags(): void {
  if (!values) setFeatureFlagValues(new Map())
}

/** Keeps the values up to date from now on. */
export function followFeatureFlags(client: PostHog): void {
  client.onFeatureFlags((_flags, _variants, context) => {
    if (!isLoading && !context?.errorsLoading) setFeatureFlagValues(readValues(client))
  })
  detach(loadFeatureFlags(client), 'load the feature flags')
}

/**
 * Asks for the flags of a new identity. Until they come there are no values at all: what the service still sends is for whoever
 * was there before.
 */
export function requestFeatureFlags(client: PostHog): void {
  if (values) setFeatureFlagValues(undefined)
  detach(loadFeatureFlags(client), 'load the feature flags')
}

async function loadFeatureFlags(client: PostHog): Promise<void> {
  const load = ++latestLoad
  isLoading = true
  const result = await client.featureFlags?.reloadFeatureFlagsAsync()
  if (load !== latestLoad) return
  if (result?.status === 'loaded') {
    isLoading = false
    setFeatureFlagValues(readValues(client))
  } else {
    goOnWithoutFeatureFlags()
    setTimeout(() => load === latestLoad && detach(loadFeatureFlags(client), 'load the feature flags'), RETRY_DELAY_MS)
  }
}

function restoreValues(): FlagValues | undefined {
  const stored = readStoredJson(sessionStorage, STORAGE_KEY)
  return Array.isArray(stored) ? new Map(stored as [FeatureFlag, FlagValue][]) : undefined
}

function readValues(client: PostHog): FlagValues {
  return new Map(
    Object.values(FeatureFlag).map((flag) => {
      const result = client.getFeatureFlagResult(flag, { send_event: false })
      return [flag, { isEnabled: result?.enabled ?? false, payload: result?.payload }]
    })
  )
}

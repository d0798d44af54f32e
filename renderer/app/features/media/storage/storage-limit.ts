/*
 * Keeps the user's limit for meeting videos in whole gigabytes and rates the used bytes against
 * it. One range check guards both ways: a stored text that fails it reads as the default, and a
 * new value that fails it throws before anything is stored.
 */
import { useSyncExternalStore } from 'react'
import { deviceSetting } from '../device-setting.ts'
import { BYTES_PER_GB } from './format-storage-bytes.ts'

export const MIN_MEETING_MEDIA_STORAGE_LIMIT_GB = 1
export const MAX_MEETING_MEDIA_STORAGE_LIMIT_GB = 1000
/**
 * Only presets: 7 is a valid limit too, though not among them.
 */
export const MEETING_MEDIA_STORAGE_LIMIT_OPTIONS_GB = [2, 5, 10, 20, 50]
/**
 * The share of the limit from which the level is 'warning': with 5 GB, from 4,000,000,000 bytes
 * on.
 */
export const MEETING_MEDIA_STORAGE_WARNING_RATIO = 0.8
const DEFAULT_MEETING_MEDIA_STORAGE_LIMIT_GB = 5

export type StorageLevel = 'ok' | 'warning' | 'over'

const limit = deviceSetting({
  key: 'kiroa-desktop-meeting-media-storage-limit-gb',
  // A missing text becomes NaN, which fails the check and gives the default.
  parse: (text) => (isMeetingMediaStorageLimitGb(Number(text)) ? Number(text) : DEFAULT_MEETING_MEDIA_STORAGE_LIMIT_GB),
  failure: 'Unable to save the video storage limit on this device.',
  isAnnounced: true
})

/** How much room the user grants meeting videos. Beyond the limit the app only warns. */
export const getMeetingMediaStorageLimitGb = limit.get

export function setMeetingMediaStorageLimitGb(limitGb: number): void {
  if (!isMeetingMediaStorageLimitGb(limitGb)) throw new Error('Video storage limit is out of range.')
  limit.set(limitGb)
}

export function useMeetingMediaStorageLimitGb(): number {
  return useSyncExternalStore(limit.subscribe, limit.get)
}

export function isMeetingMediaStorageLimitGb(value: number): boolean {
  // `isInteger` also turns away NaN and Infinity.
  return Number.isInteger(value) && value >= MIN_MEETING_MEDIA_STORAGE_LIMIT_GB && value <= MAX_MEETING_MEDIA_STORAGE_LIMIT_GB
}

export function isMeetingMediaStorageLimitPreset(limitGb: number): boolean {
  return MEETING_MEDIA_STORAGE_LIMIT_OPTIONS_GB.includes(limitGb)
}

export function storageLimitBytes(limitGb: number): number {
  return limitGb * BYTES_PER_GB
}

export function storageLevel(usedBytes: number, limitGb: number): StorageLevel {
  // The limit must be above zero, which the smallest setting of 1 ensures. Reaching it exactly
  // already counts as 'over'.
  const share = usedBytes / storageLimitBytes(limitGb)
  if (share >= 1) return 'over'
  return share >= MEETING_MEDIA_STORAGE_WARNING_RATIO ? 'warning' : 'ok'
}

import { formatStorageBytes } from '../storage/format-storage-bytes.ts'

/** What a player has learnt of its video. */
export interface MediaInfo {
  durationSeconds?: number
  /** Of the picture, in pixels. */
  height?: number
}

export function readMediaInfo({ duration, videoHeight }: HTMLVideoElement): MediaInfo {
  return {
    durationSeconds: Number.isFinite(duration) && duration > 0 ? duration : undefined,
    height: videoHeight > 0 ? videoHeight : undefined
  }
}

/** As in "1080p · 1.2 GB". */
export function formatMediaSummary(info: MediaInfo | undefined, bytes: number | undefined): string | undefined {
  return [info?.height && `${info.height}p`, bytes && formatStorageBytes(bytes)].filter(Boolean).join(' · ') || undefined
}

import type { VideoTimestamp } from '#shared/media/capture.ts'
import type { CaptureBrowser } from './capture-browser.ts'

/** Tells when each frame of a track came, by which the export lines picture and sound up. Answers with what ends that. */
export function readVideoTimestamps(
  browser: CaptureBrowser,
  track: MediaStreamTrack,
  send: (entry: VideoTimestamp) => Promise<void> | undefined
): () => Promise<void> {
  const timingClone = track.clone()
  const reader = browser.openFrameReader(timingClone)

  async function read(): Promise<void> {
    let sequence = 0
    for (let next = await reader?.read(); next && !next.done; next = await reader?.read()) {
      const { timestamp } = next.value
      next.value.close()
      if (!Number.isFinite(timestamp)) continue
      const entry = { timestampUs: Math.round(timestamp), arrivalMs: performance.timeOrigin + performance.now(), sequence: sequence++ }
      // The video can do without an entry.
      await send(entry)?.catch(() => {})
    }
  }

  const timingTask = read()
    .catch(() => {})
    .finally(() => timingClone.stop())
  return () => {
    reader?.cancel().catch(() => {})
    timingClone.stop()
    return timingTask
  }
}

import type { MeetingMediaVideoDiagnostics } from '#shared/media/capture-diagnostics.ts'
import { boundedSize } from './capture-diagnostics.ts'
import { filmCanvas, openFrameReader, stopTracks } from './media-tracks.ts'

const PREVIEW_SIZE = { width: 320, height: 180 }
const PREVIEW_QUALITY = 0.55

export type FirstSourceFrame = NonNullable<MeetingMediaVideoDiagnostics['firstSourceFrame']>

export interface VideoOutputOptions {
  sourceStream: MediaStream
  width: number
  height: number
  frameRate: number
  onError: (failure: unknown) => void
  onFirstSourceFrame: (frame: FirstSourceFrame) => void
}

export interface NormalizedVideoOutput {
  stream: MediaStream
  /** Answers when the stream got its next frame, on the computer's clock. */
  nextFrame(): Promise<number>
  /** The latest picture as a small JPEG. */
  capturePreview(): string | null
  /** The source stream is left to its owner. */
  cleanup(): void
}

/** Turns a source of any size and pace into a stream of exactly one size and a steady pace: fitted and centred on black. */
export function createMeetingMediaVideoOutput(options: VideoOutputOptions): NormalizedVideoOutput {
  const { sourceStream, width, height, frameRate, onError, onFirstSourceFrame } = options
  const surface = createSurface({ width, height })
  if (!surface) throw new Error('Unable to create the normalized recording surface.')
  const preview = createSurface(PREVIEW_SIZE)
  const { stream, takeFrame } = filmCanvas(surface.canvas, frameRate)
  const [sourceTrack] = sourceStream.getVideoTracks()
  const clone = sourceTrack?.clone()
  const isDue = createFramePacer(frameRate)
  let onNextFrame = (_now: number): void => {}
  let isCleanedUp = false
  let isFirstFrameTold = false

  function releaseTracks(): void {
    clone?.stop()
    stopTracks(stream)
  }

  function openReader() {
    try {
      const opened = clone && openFrameReader(clone)
      if (!opened) throw new Error('The browser cannot create an exact recording surface.')
      return opened
    } catch (failure) {
      releaseTracks()
      throw failure
    }
  }

  const draw = (frame: VideoFrame): void => {
    const [sourceWidth, sourceHeight] = [frame.displayWidth || frame.codedWidth, frame.displayHeight || frame.codedHeight].map(boundedSize)
    const source = sourceWidth && sourceHeight ? { width: sourceWidth, height: sourceHeight } : undefined
    const placed = fit(source ?? options, options)
    surface.fillRect(0, 0, width, height)
    surface.drawImage(frame, (width - placed.drawWidth) / 2, (height - placed.drawHeight) / 2, placed.drawWidth, placed.drawHeight)
    if (!source || isFirstFrameTold) return
    isFirstFrameTold = true
    onFirstSourceFrame(placed)
  }

  async function drawFrames(): Promise<void> {
    for (let next = await reader.read(); !next.done; next = await reader.read()) {
      const { timestamp } = next.value
      try {
        if (isCleanedUp || !isDue(timestamp)) continue
        draw(next.value)
      } finally {
        next.value.close()
      }
      onNextFrame(Date.now())
      await takeFrame(timestamp)
    }
    if (sourceTrack?.readyState === 'live') throw new Error('The normalized recording frame reader ended unexpectedly.')
  }

  const reader = openReader()
  drawFrames().catch((failure: unknown) => isCleanedUp || onError(failure))

  return {
    stream,
    nextFrame: () => new Promise((resolve) => (onNextFrame = resolve)),
    capturePreview() {
      try {
        preview?.drawImage(surface.canvas, 0, 0, PREVIEW_SIZE.width, PREVIEW_SIZE.height)
        return preview?.canvas.toDataURL('image/jpeg', PREVIEW_QUALITY) ?? null
      } catch {
        return null
      }
    },
    cleanup() {
      isCleanedUp = true
      reader.cancel().catch(() => {})
      releaseTracks()
    }
  }
}

interface Size {
  width: number
  height: number
}

/** It paints black until it is told otherwise. */
function createSurface(size: Size): CanvasRenderingContext2D | null {
  return Object.assign(document.createElement('canvas'), size).getContext('2d', { alpha: false })
}

function fit({ width, height }: Size, output: Size): FirstSourceFrame {
  const scale = Math.min(output.width / width, output.height / height)
  return { width, height, drawWidth: width * scale, drawHeight: height * scale, scale, upscaled: scale > 1 }
}

/** Lets one frame through for each step of a fixed grid, by the frames' own times in microseconds. */
function createFramePacer(frameRate: number): (timestamp: number) => boolean {
  const interval = Math.floor(1e6 / frameRate)
  let dueAt: number | undefined
  return (timestamp) => {
    dueAt ??= timestamp
    // This also drops a frame that comes twice or out of order.
    if (timestamp < dueAt) return false
    dueAt += interval * (Math.floor((timestamp - dueAt) / interval) + 1)
    return true
  }
}

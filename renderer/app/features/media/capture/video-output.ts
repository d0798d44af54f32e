import type { MeetingMediaVideoDiagnostics } from '#shared/media/capture-diagnostics.ts'
import { boundedSize } from './capture-diagnostics.ts'
import { frameOf, openFilm, openFrameReader, stopTracks } from './media-tracks.ts'

const PREVIEW_SIZE = { width: 320, height: 180 }
const PREVIEW_QUALITY = 0.55
/** In each colour. What is black for the eye may have lost a little of that on its way. */
const MORE_THAN_BLACK = 0xf8f8f8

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
  capturePreview(): Promise<string | null>
  /** False while every picture that a preview was taken of was black all over. */
  readonly hasShownSomething: boolean
  /** The source stream is left to its owner. */
  cleanup(): void
}

/** Turns a source of any size and pace into a stream of exactly one size and a steady pace: fitted and centred on black. */
export function createMeetingMediaVideoOutput(options: VideoOutputOptions): NormalizedVideoOutput {
  const { sourceStream, width, height, frameRate, onError, onFirstSourceFrame } = options
  const surface = createSurface({ width, height })
  if (!surface) throw new Error('Unable to create the normalized recording surface.')
  const preview = document.createElement('canvas').getContext('bitmaprenderer')
  const { stream, takeFrame } = openFilm({ width, height, frameRate })
  const [sourceTrack] = sourceStream.getVideoTracks()
  const clone = sourceTrack?.clone()
  const isDue = createFramePacer(frameRate)
  let onNextFrame = (_now: number): void => {}
  let isCleanedUp = false
  let isFirstFrameTold = false
  let hasShownSomething = false
  /** The frame that the preview shows. */
  let latest: VideoFrame | undefined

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

  /** A frame that has the right size already stays as it is: drawing it costs about as much as encoding it. */
  const fitted = (frame: VideoFrame): VideoFrame => {
    const [sourceWidth, sourceHeight] = [frame.displayWidth || frame.codedWidth, frame.displayHeight || frame.codedHeight].map(boundedSize)
    const source = sourceWidth && sourceHeight ? { width: sourceWidth, height: sourceHeight } : undefined
    const placed = fit(source ?? options, options)
    if (source && !isFirstFrameTold) {
      isFirstFrameTold = true
      onFirstSourceFrame(placed)
    }
    if (sourceWidth === width && sourceHeight === height) return frame.clone()
    surface.fillRect(0, 0, width, height)
    surface.drawImage(frame, (width - placed.drawWidth) / 2, (height - placed.drawHeight) / 2, placed.drawWidth, placed.drawHeight)
    return frameOf(surface.canvas, frame.timestamp)
  }

  async function passFrames(): Promise<void> {
    for (let next = await reader.read(); !next.done; next = await reader.read()) {
      const { value: frame } = next
      let output: VideoFrame
      try {
        if (isCleanedUp || !isDue(frame.timestamp)) continue
        output = fitted(frame)
      } finally {
        frame.close()
      }
      latest?.close()
      latest = output.clone()
      onNextFrame(Date.now())
      await takeFrame(output)
    }
    if (sourceTrack?.readyState === 'live') throw new Error('The normalized recording frame reader ended unexpectedly.')
  }

  const reader = openReader()
  passFrames().catch((failure: unknown) => isCleanedUp || onError(failure))

  return {
    stream,
    nextFrame: () => new Promise((resolve) => (onNextFrame = resolve)),
    async capturePreview() {
      try {
        if (!latest || !preview) return null
        // The pixels are copied: a frame that is drawn stays in the browser's picture cache, which grows to 400 MB.
        const { width, height } = latest.visibleRect!
        const pixels = new Uint8ClampedArray(width * height * 4)
        await latest.copyTo(pixels, { format: 'RGBA' } as VideoFrameCopyToOptions)
        hasShownSomething ||= new Uint32Array(pixels.buffer).some((pixel) => (pixel & MORE_THAN_BLACK) !== 0)
        const { width: resizeWidth, height: resizeHeight } = PREVIEW_SIZE
        const picture = new ImageData(pixels, width, height)
        preview.transferFromImageBitmap(await createImageBitmap(picture, { resizeWidth, resizeHeight, resizeQuality: 'medium' }))
        return (preview.canvas as HTMLCanvasElement).toDataURL('image/jpeg', PREVIEW_QUALITY)
      } catch {
        return null
      }
    },
    get hasShownSomething() {
      return hasShownSomething
    },
    cleanup() {
      isCleanedUp = true
      latest?.close()
      reader.cancel().catch(() => {})
      releaseTracks()
    }
  }
}

interface Size {
  width: number
  height: number
}

/** A canvas to draw on. Its colour is black until another is set. */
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
    // A frame that comes twice or out of order is dropped here too.
    if (timestamp < dueAt) return false
    dueAt += interval * (Math.floor((timestamp - dueAt) / interval) + 1)
    return true
  }
}

export type FrameReader = Pick<ReadableStreamDefaultReader<VideoFrame>, 'read' | 'cancel'>

declare const MediaStreamTrackProcessor: (new (init: { track: MediaStreamTrack }) => { readable: ReadableStream<VideoFrame> }) | undefined

declare const MediaStreamTrackGenerator: new (init: { kind: 'video' }) => MediaStreamTrack & { writable: WritableStream<VideoFrame> }

/** Gives the frames of a video track one by one, where the browser can. */
export function openFrameReader(track: MediaStreamTrack): FrameReader | undefined {
  return typeof MediaStreamTrackProcessor === 'undefined' ? undefined : new MediaStreamTrackProcessor({ track }).readable.getReader()
}

export function stopTracks(stream: MediaStream | undefined): void {
  for (const track of stream?.getTracks() ?? []) track.stop()
}

/** A video of what is drawn on a canvas, frame by frame. The canvas's own stream waits for the page to be painted, which may never be. */
export function filmCanvas(canvas: HTMLCanvasElement, frameRate: number) {
  const track = new MediaStreamTrackGenerator({ kind: 'video' })
  const writer = track.writable.getWriter()
  track.getSettings = () => ({ width: canvas.width, height: canvas.height, frameRate })
  return {
    stream: new MediaStream([track]),
    /** The time is in microseconds. */
    takeFrame(timestamp: number): Promise<void> {
      const frame = new VideoFrame(canvas, { timestamp, alpha: 'discard' })
      // A stopped track refuses the frame and leaves it open.
      return writer.write(frame).finally(() => frame.close())
    }
  }
}

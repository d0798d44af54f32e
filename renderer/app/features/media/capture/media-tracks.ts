export type FrameReader = Pick<ReadableStreamDefaultReader<VideoFrame>, 'read' | 'cancel'>

declare const MediaStreamTrackProcessor: (new (init: { track: MediaStreamTrack }) => { readable: ReadableStream<VideoFrame> }) | undefined

declare const MediaStreamTrackGenerator: new (init: { kind: 'video' }) => MediaStreamTrack & { writable: WritableStream<VideoFrame> }

/** Gives the frames of a video track one by one, where the browser can. */
export function openFrameReader(track: MediaStreamTrack): FrameReader | undefined {
  if (typeof MediaStreamTrackProcessor === 'undefined') return undefined
  // The browser loses a frame that is on its way when its reader or its track ends, so both last until that frame has come.
  const ownTrack = track.clone()
  const reader = new MediaStreamTrackProcessor({ track: ownTrack }).readable.getReader()
  let isCancelled = false
  let reading: Promise<unknown> | undefined
  async function passFrame(stream: ReadableStreamDefaultController<VideoFrame>): Promise<void> {
    const { value: frame } = await reader.read()
    if (isCancelled) frame?.close()
    else if (frame) stream.enqueue(frame)
    else stream.close()
  }
  function cancel(): void {
    isCancelled = true
    void Promise.allSettled([reading]).then(() => ownTrack.stop())
  }
  return new ReadableStream<VideoFrame>({ pull: (stream) => (reading = passFrame(stream)), cancel }, { highWaterMark: 0 }).getReader()
}

export function stopTracks(stream: MediaStream | undefined): void {
  for (const track of stream?.getTracks() ?? []) track.stop()
}

/** A video that is made frame by frame. A canvas's own stream waits for the page to be painted, which may never be. */
export function openFilm(settings: { width: number; height: number; frameRate: number }) {
  const track = new MediaStreamTrackGenerator({ kind: 'video' })
  const writer = track.writable.getWriter()
  track.getSettings = () => settings
  return {
    stream: new MediaStream([track]),
    takeFrame(frame: VideoFrame): Promise<void> {
      // A stopped track refuses the frame and leaves it open.
      return writer.write(frame).finally(() => frame.close())
    }
  }
}

export function frameOf(canvas: HTMLCanvasElement, timestampUs: number): VideoFrame {
  return new VideoFrame(canvas, { timestamp: timestampUs, alpha: 'discard' })
}

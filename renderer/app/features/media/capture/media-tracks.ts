export type FrameReader = Pick<ReadableStreamDefaultReader<VideoFrame>, 'read' | 'cancel'>

declare const MediaStreamTrackProcessor: (new (init: { track: MediaStreamTrack }) => { readable: ReadableStream<VideoFrame> }) | undefined

/** Gives the frames of a video track one by one, where the browser can. */
export function openFrameReader(track: MediaStreamTrack): FrameReader | undefined {
  return typeof MediaStreamTrackProcessor === 'undefined' ? undefined : new MediaStreamTrackProcessor({ track }).readable.getReader()
}

export function stopTracks(stream: MediaStream | undefined): void {
  for (const track of stream?.getTracks() ?? []) track.stop()
}

/** Has a canvas's stream take what is drawn now. */
export function requestFrame(stream: MediaStream): void {
  const [track] = stream.getVideoTracks() as Partial<CanvasCaptureMediaStreamTrack>[]
  track?.requestFrame?.()
}

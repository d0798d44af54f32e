/*
 * Gathers the page's media functions in one object that a capture is handed, with its type derived
 * from that object, and makes the black stream for the encoder's warm-up.
 */
import { CAPTURE_FRAME_RATE, MP4_RESOLUTIONS } from './capture-formats.ts'
import { frameOf, openFilm, openFrameReader } from './media-tracks.ts'
import { createMeetingMediaVideoOutput } from './video-output.ts'

const CAPTURE_SIZE = MP4_RESOLUTIONS['1080p']

/** What a capture needs of the page. */
export const defaultBrowser = {
  getDisplayMedia: (video: MediaTrackConstraints) => navigator.mediaDevices.getDisplayMedia({ video, audio: false }),
  createRecorder: (stream: MediaStream, options: MediaRecorderOptions) => new MediaRecorder(stream, options),
  isTypeSupported: (mimeType: string) => MediaRecorder.isTypeSupported(mimeType),
  openFrameReader,
  createVideoOutput: createMeetingMediaVideoOutput,
  createWarmupStream
}

export type CaptureBrowser = typeof defaultBrowser

/** A stream of one black picture. */
function createWarmupStream(): MediaStream {
  const canvas = Object.assign(document.createElement('canvas'), CAPTURE_SIZE)
  // A canvas fills with black unless told otherwise, and without alpha the picture is opaque.
  canvas.getContext('2d', { alpha: false })?.fillRect(0, 0, canvas.width, canvas.height)
  const { stream, takeFrame } = openFilm({ ...CAPTURE_SIZE, frameRate: CAPTURE_FRAME_RATE })
  // By then the warm-up's recorder listens.
  setTimeout(() => void takeFrame(frameOf(canvas, 0)).catch(() => {}))
  // Handed out before its picture is taken: the timer fires only after the caller's synchronous
  // code, so a recorder started there misses nothing.
  return stream
}

import type { DisplayStreamOffer, DisplayWish } from './message-codec.ts'

declare const MediaStreamTrackGenerator: new (options: { kind: 'video' }) => MediaStreamTrack & { writable: WritableStream<VideoFrame> }

/** How long the first picture is waited for; a minimised window gives none. */
const FIRST_PICTURE_MS = 3000
/** While no picture comes the last one is shown again, so that a recording goes on. */
const REPEAT_MS = 500

// The page's own libraries wrap it later, and would keep a copy of all that comes.
const plainFetch = fetch

/** Has `getDisplayMedia` ask the shell, which knows what the user has chosen. */
export function replaceDisplayMedia(ask: (wish: DisplayWish) => Promise<DisplayStreamOffer | undefined>): void {
  if (!navigator.mediaDevices) return
  navigator.mediaDevices.getDisplayMedia = async ({ video = true, audio = false } = {}) => {
    const { width, height, frameRate } = typeof video === 'object' ? video : {}
    const wish = {
      video: Boolean(video),
      audio: Boolean(audio),
      width: best(width),
      height: best(height),
      maxFrameRate: most(frameRate)
    }
    const offer = await ask(wish).catch(() => {
      throw new DOMException('Could not start video source', 'NotReadableError')
    })
    if (!offer) throw new DOMException('Permission denied', 'NotAllowedError')
    return new MediaStream([await new DisplayTrack(offer).start()])
  }
}

function most(constraint: ConstrainDouble | undefined): number | undefined {
  return typeof constraint === 'object' ? constraint.max : constraint
}

function best(constraint: ConstrainULong | undefined): number | undefined {
  return typeof constraint === 'object' ? (constraint.ideal ?? constraint.max) : constraint
}

/** Kept as bytes: a frame that is made from another frame reaches the track's readers with that one's time. */
interface Picture extends Omit<VideoFrameBufferInit, 'timestamp'> {
  bytes: ArrayBuffer
}

/** A video track that is fed with the shell's raw frames. */
class DisplayTrack {
  readonly #offer: DisplayStreamOffer
  readonly #track = new MediaStreamTrackGenerator({ kind: 'video' })
  readonly #writer = this.#track.writable.getWriter()
  readonly #ending = new AbortController()
  readonly #firstPicture = Promise.withResolvers<void>()
  readonly #startedAt = performance.now()
  #last: Picture
  #lastTick = -1
  #repeat: ReturnType<typeof setTimeout> | undefined

  constructor(offer: DisplayStreamOffer) {
    this.#offer = offer
    const { width, height, frameRate } = offer
    this.#last = { bytes: new ArrayBuffer(width * height * 4), format: 'RGBX', codedWidth: width, codedHeight: height }
    this.#track.getSettings = () => ({ width, height, frameRate })
  }

  /** Answers when pictures flow: a recording that began before would start later than its page believes. */
  async start(): Promise<MediaStreamTrack> {
    this.#repeat = setTimeout(() => this.#show(this.#last), FIRST_PICTURE_MS)
    const end = () => this.#end()
    this.#receive().then(end, end)
    await this.#firstPicture.promise
    return this.#track
  }

  /** Runs until the shell has no more pictures, or the track is stopped. */
  async #receive(): Promise<void> {
    const { url, secret } = this.#offer
    for (;;) {
      const answer = await plainFetch(url, { method: 'POST', body: secret, signal: this.#ending.signal })
      if (answer.status === 204) return
      // An answer also breaks off when the source changes its size.
      await this.#showFrames(answer.body!.getReader({ mode: 'byob' })).catch(() => {})
    }
  }

  async #showFrames(reader: ReadableStreamBYOBReader): Promise<void> {
    const { width: codedWidth, height: codedHeight } = this.#offer
    // One buffer is filled while the other holds the last picture.
    let bytes = new ArrayBuffer(codedWidth * codedHeight * 1.5)
    for (let spare = bytes.slice(0); ; [bytes, spare] = [spare, bytes]) {
      for (let filled = 0; filled < bytes.byteLength;) {
        const rest = new Uint8Array(bytes, filled)
        const { value, done } = await reader.read(rest, { min: rest.length })
        if (done) return
        bytes = value.buffer
        filled += value.length
      }
      this.#show({ bytes, format: 'I420', codedWidth, codedHeight })
    }
  }

  /** Frames are stamped at an even pace, as they were taken, and not as they arrive. Of a burst after a pause most are left out. */
  #show(picture: Picture): void {
    this.#last = picture
    if (this.#ending.signal.aborted) return
    clearTimeout(this.#repeat)
    this.#repeat = setTimeout(() => this.#show(this.#last), REPEAT_MS)
    const tickUs = Math.ceil(1e6 / this.#offer.frameRate)
    const now = Math.floor(((performance.now() - this.#startedAt) * 1000) / tickUs)
    if (this.#lastTick > now + 1) return
    this.#lastTick = Math.max(this.#lastTick + 1, now - 1)
    const frame = new VideoFrame(picture.bytes, { ...picture, timestamp: this.#lastTick * tickUs })
    // The write fails once the track and all its copies are stopped, and then leaves the frame open.
    this.#writer.write(frame).catch(() => {
      frame.close()
      this.#end()
    })
    this.#firstPicture.resolve()
  }

  #end(): void {
    clearTimeout(this.#repeat)
    this.#ending.abort()
    this.#writer.close().catch(() => {})
    this.#firstPicture.reject(new DOMException('Could not start video source', 'NotReadableError'))
  }
}

import { DISPLAY_CAPTURE, DISPLAY_DUE, DISPLAY_END, type DisplayOffer, type DisplayWish } from '../../page-runtime/message-codec.ts'
import { app } from '../app.ts'
import { pageChannels, type MessageSource } from '../page-channels.ts'
import type { CaptureSource } from './capture-sources.ts'
import { pictureIsDue } from './desktop-portal.ts'

/** Only a window's own document can ask: frames inside it have no way to the main process. */
export interface DisplayRequest extends MessageSource {
  wantsVideo: boolean
  wantsAudio: boolean
}

/** Answers the pages' `getDisplayMedia` in the browser's place, which would ask the user again and show a bar. */
class DisplayCapture {
  readonly #streams = new Set<Promise<{ end(): void }>>()

  /** Without a handler, and where it names no source, the page is refused. */
  setRequestHandler(decide: (request: DisplayRequest) => CaptureSource | undefined): void {
    pageChannels.removeHandler(DISPLAY_CAPTURE)
    pageChannels.handle(DISPLAY_CAPTURE, async ({ page }, wish: DisplayWish): Promise<DisplayOffer | undefined> => {
      const source = decide({ page, wantsVideo: wish.video, wantsAudio: wish.audio })
      if (!source) return undefined
      if (source.portal) {
        this.#streams.add(Promise.resolve({ end: () => page.send(DISPLAY_END) }))
        return { surface: source.id.startsWith('screen:') ? 'monitor' : 'window' }
      }
      const opening = import('./display-stream.ts').then(({ DisplayStream }) => DisplayStream.open(source.id, wish))
      this.#streams.add(opening)
      return (await opening).offer
    })
  }

  /** No page gets another picture, whatever it does; their tracks end. */
  async endStreams(): Promise<void> {
    const streams = [...this.#streams]
    this.#streams.clear()
    await Promise.allSettled(streams.map(async (stream) => (await stream).end()))
  }
}

export const displayCapture = new DisplayCapture()

pageChannels.handle(DISPLAY_DUE, pictureIsDue)
app.beforeExit(() => displayCapture.endStreams())

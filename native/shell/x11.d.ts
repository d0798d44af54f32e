/**
 * Describes to the compiler the part of the `x11` library that is used here, and adds nothing at
 * run time. Requests that have an answer take a callback, while the others return nothing, so that
 * their failure can surface only as an `error` event of the client. The imports stand inside the
 * declaration because one at the top level would turn this into an augmentation of a module that
 * needs types of its own.
 */
declare module 'x11' {
  import type { EventEmitter } from 'node:events'
  import type { Duplex } from 'node:stream'

  /** Something that happened to a window, as far as it is used here. */
  export interface WindowEvent {
    name: string
    wid: number
    x: number
    /** Which property has changed. */
    atom?: number
  }
  // Look at `error` first: the type promises an answer even beside an error, where there is none
  // to rely on.
  export type Answer<T> = (error: Error | null, answer: T) => void
  export interface ShapeExtension {
    Op: { Set: number }
    Kind: { Bounding: number }
    Rectangles(operation: number, kind: number, window: number, x: number, y: number, rectangles: readonly number[][]): void
  }
  // An extension's requests begin with its major opcode, which is what a request made by hand
  // needs.
  export interface RandrExtension {
    majorOpcode: number
  }
  // Under automatic redirection a window is drawn into storage off the screen, and the server
  // still paints it into its parent.
  export interface CompositeExtension {
    Redirect: { Automatic: number }
    RedirectWindow(window: number, update: number): void
  }
  export interface RenderExtension {
    rgb24: number
    PictOp: { Src: number }
    findVisualFormat(visual: number): number
    CreatePicture(picture: number, drawable: number, format: number, values?: { subwindowMode: number }): void
    SetPictureTransform(picture: number, matrix: number[]): void
    SetPictureFilter(picture: number, name: string, parameters: number[]): void
    /** After the three pictures come a point in each of them, and the size. */
    Composite(operation: number, source: number, mask: number, target: number, ...places: number[]): void
  }
  export interface WindowAttributes {
    visual: number
    /**
     * 0 is unmapped, 1 is mapped below an unmapped ancestor, and 2 is viewable.
     */
    mapState: number
  }
  export interface Client extends EventEmitter<{ event: [event: WindowEvent]; error: [error: Error] }> {
    stream: Duplex
    InternAtom(onlyIfExists: boolean, name: string, callback: Answer<number>): void
    /**
     * `offset` and `length` count units of four bytes, whatever the property's format. A property
     * that is not set answers with empty data, not with an error.
     */
    GetProperty(
      remove: 0 | 1,
      window: number,
      property: number,
      type: number,
      offset: number,
      length: number,
      callback: Answer<{ data: Buffer }>
    ): void
    /**
     * Mode 0 replaces the value, 1 puts the data before it and 2 after it. `units` is the size of
     * an element in bits.
     */
    ChangeProperty(mode: 0 | 1 | 2, window: number, property: number, type: number, units: 8 | 16 | 32, data: Buffer): void
    ChangeWindowAttributes(window: number, values: { eventMask: number } | { overrideRedirect: 0 | 1 } | { backgroundPixel: number }): void
    ConfigureWindow(window: number, values: { x?: number; y?: number; width?: number; height?: number }): void
    /**
     * In X the client picks the ids: take one here first, then pass it to the request that creates
     * the window, pixmap, colormap or picture.
     */
    AllocID(): number
    CreateWindow(
      window: number,
      parent: number,
      ...rest: [
        x: number,
        y: number,
        width: number,
        height: number,
        border: number,
        depth: number,
        kind: number,
        visual: number,
        values: object
      ]
    ): void
    /**
     * A window whose visual differs from its parent's needs a colormap made for that visual, or
     * creating it fails.
     */
    CreateColormap(colormap: number, window: number, visual: number, allocation: 0 | 1): void
    DestroyWindow(window: number): void
    ReparentWindow(window: number, parent: number, x: number, y: number): void
    RaiseWindow(window: number): void
    QueryTree(window: number, callback: Answer<{ parent: number }>): void
    /**
     * `child` is 0 when the pointer is over no child of the window.
     */
    QueryPointer(window: number, callback: Answer<{ rootX: number; rootY: number; child: number }>): void
    TranslateCoordinates(from: number, to: number, x: number, y: number, callback: Answer<{ destX: number; destY: number }>): void
    GetGeometry(window: number, callback: Answer<{ width: number; height: number }>): void
    require(name: 'shape', callback: Answer<ShapeExtension>): void
    require(name: 'randr', callback: Answer<RandrExtension>): void
    require(name: 'composite', callback: Answer<CompositeExtension>): void
    require(name: 'render', callback: Answer<RenderExtension>): void
    GetWindowAttributes(window: number, callback: Answer<WindowAttributes>): void
    CreatePixmap(pixmap: number, drawable: number, depth: number, width: number, height: number): void
    GetImage(
      format: number,
      drawable: number,
      x: number,
      y: number,
      width: number,
      height: number,
      planes: number,
      callback: Answer<{ data: Buffer }>
    ): void
    /** With these three, a request is made by hand. */
    seq_num: number
    /**
     * Keyed by sequence number: the first function decodes the reply, the second receives the
     * result. `Answer<never>` accepts callbacks for whatever type of answer.
     */
    replies: Record<number, [read: (reply: Buffer) => unknown, callback: Answer<never>]>
    pack_stream: { put(request: Buffer): void; submit(awaitsReply: boolean): void }
    MapWindow(window: number): void
    UnmapWindow(window: number): void
    SendEvent(destination: number, propagate: boolean, eventMask: number, event: Buffer): void
    terminate(): void
  }
  export interface Display {
    client: Client
    /** The ways in which a screen stores colours, by their bits a pixel and then by their ids. */
    screen: { root: number; depths: Record<number, Record<string, { vid: number; class: number }> | undefined> }[]
  }
  const x11: {
    /**
     * The client is returned at once, before the callback reports the connection, so listeners can
     * be attached in between.
     */
    createClient(options: { display: string | undefined }, callback: (error: Error | null, display: Display) => void): Client
  }
  export default x11
}

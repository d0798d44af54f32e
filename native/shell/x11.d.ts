declare module 'x11' {
  import type { EventEmitter } from 'node:events'

  export interface PropertyValue {
    type: number
    data: Buffer
  }
  /** Something that happened to a window, as far as it is used here. */
  export interface WindowEvent {
    name: string
    wid: number
    x: number
  }
  export interface Client extends EventEmitter<{ event: [event: WindowEvent]; error: [error: Error]; end: [] }> {
    InternAtom(onlyIfExists: boolean, name: string, callback: (error: Error | null, atom: number) => void): void
    GetProperty(
      remove: 0 | 1,
      window: number,
      property: number,
      type: number,
      offset: number,
      length: number,
      callback: (error: Error | null, value: PropertyValue) => void
    ): void
    ChangeProperty(mode: 0 | 1 | 2, window: number, property: number, type: number, units: 8 | 16 | 32, data: Buffer): void
    ChangeWindowAttributes(window: number, values: { eventMask: number } | { overrideRedirect: 0 | 1 }): void
    ConfigureWindow(window: number, values: { x: number }): void
    MapWindow(window: number): void
    UnmapWindow(window: number): void
    SendEvent(destination: number, propagate: boolean, eventMask: number, event: Buffer): void
    terminate(): void
  }
  export interface Display {
    client: Client
    screen: { root: number }[]
  }
  const x11: {
    createClient(options: { display: string | undefined }, callback: (error: Error | null, display: Display) => void): Client
  }
  export default x11
}

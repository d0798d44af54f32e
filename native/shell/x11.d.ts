declare module 'x11' {
  export interface PropertyValue {
    type: number
    data: Buffer
  }
  export interface Client {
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
    MapWindow(window: number): void
    UnmapWindow(window: number): void
    SendEvent(destination: number, propagate: boolean, eventMask: number, event: Buffer): void
    on(event: 'error' | 'end', listener: (error: Error) => void): void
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

import * as streams from 'node:stream/web'

// The simulated page has none that work.
Object.assign(globalThis, streams)

// A library can keep the function that tells the time from before a test simulates it: Yjs finds by that whether a connection is dead.
const { now } = Date
const RealDate = Date
RealDate.now = () => (Date === RealDate ? now() : Date.now())

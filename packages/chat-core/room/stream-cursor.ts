/** The last frame that was applied. Every dial tells it to the room, which sends what follows. */
export class StreamCursor {
  appliedStreamId: string | null = null
  appliedSeq = -1
  /** The redials that were forced for this stream, by their cause. */
  redials = { gap_detected: 0, heartbeat_dead_peer: 0 }

  judge(streamId: string, seq: number): 'due' | 'repeat' | 'gap' {
    if (streamId !== this.appliedStreamId || seq === this.appliedSeq + 1) return 'due'
    return seq <= this.appliedSeq ? 'repeat' : 'gap'
  }

  moveTo(streamId: string, seq: number): void {
    if (streamId !== this.appliedStreamId) this.clear()
    this.appliedStreamId = streamId
    this.appliedSeq = seq
  }

  clear(): void {
    this.appliedStreamId = null
    this.appliedSeq = -1
    this.redials = { gap_detected: 0, heartbeat_dead_peer: 0 }
  }
}

/**
 * Keeps the latest transcription health as one module-wide state. `publishDiagnosticsHud` replaces
 * that state before it calls the listeners, so a listener that reads it back gets the new one.
 */
type DiagnosticsIndicator = 'gateway' | 'degraded' | 'ended'

/** What the diagnostics' dot shows. */
export interface DiagnosticsHudState {
  visible: boolean
  indicator: DiagnosticsIndicator
}

interface TranscriptionHealth {
  visible: boolean
  captureActive: boolean
  reconnecting: boolean
  /** How many segments wait to be saved. */
  backlog: number
}

const listeners = new Set<() => void>()
let state: DiagnosticsHudState = { visible: false, indicator: 'ended' }

export function getDiagnosticsHudState(): DiagnosticsHudState {
  return state
}

export function subscribeDiagnosticsHud(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export function publishDiagnosticsHud({ visible, ...health }: TranscriptionHealth): void {
  state = { visible, indicator: diagnosticsIndicatorKind(health) }
  for (const listener of listeners) listener()
}

function diagnosticsIndicatorKind({ captureActive, reconnecting, backlog }: Omit<TranscriptionHealth, 'visible'>): DiagnosticsIndicator {
  // Trouble outranks activity: an active capture with a backlog of 1 is "degraded", and "gateway"
  // needs a backlog of 0 and no reconnecting.
  if (reconnecting || backlog > 0) return 'degraded'
  return captureActive ? 'gateway' : 'ended'
}

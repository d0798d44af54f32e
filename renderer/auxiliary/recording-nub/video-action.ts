/*
 * Turns the state of a meeting's video into what the widget shows for it: icon, texts and kind.
 * Fixed states come from a table; whatever is not in it counts as running video and is described
 * by its source.
 */
import { AppWindow, LoaderCircle, Monitor, MonitorCheck, MonitorDot, MonitorOff, MonitorX, type LucideIcon } from 'lucide-react'
import type { NubVideoState } from '#shared/windows/recording-nub.ts'

export interface VideoAction {
  Icon: LucideIcon
  label: string
  tooltip: string
  /** Only a control does anything. A status has no button: it stands beside the live indicator. */
  kind: 'control' | 'disabled' | 'busy' | 'status'
}

/**
 * The keys are values of the video status. A status added without an entry here would be shown as
 * running video.
 */
const ACTIONS: Partial<Record<string, VideoAction>> = {
  ready: { Icon: MonitorDot, label: 'Record video', tooltip: 'Record video', kind: 'control' },
  recorded: { Icon: MonitorCheck, label: 'This meeting already has a video recording.', tooltip: 'Video recorded', kind: 'disabled' },
  off: { Icon: MonitorOff, label: 'Video recording is off in meeting preferences.', tooltip: 'Video off', kind: 'disabled' },
  error: { Icon: MonitorX, label: 'Video recording failed. Choose a source to retry.', tooltip: 'Video error', kind: 'control' },
  starting: { Icon: LoaderCircle, label: 'Starting video recording', tooltip: 'Starting video', kind: 'busy' },
  stopping: { Icon: LoaderCircle, label: 'Stopping video recording', tooltip: 'Stopping video', kind: 'busy' }
}

/** What the widget shows of the meeting's video. */
export function videoAction({ status, sourceKind, sourceName }: NubVideoState): VideoAction {
  // A screen source named 'Display 1' gives the label 'Recording screen: Display 1' and the
  // tooltip 'Recording screen'. Without a name the label equals the tooltip, and any source that
  // isn't a screen counts as a window.
  const [Icon, tooltip] = sourceKind === 'screen' ? [Monitor, 'Recording screen'] : [AppWindow, 'Recording window']
  return ACTIONS[String(status)] ?? { Icon, label: sourceName ? `${tooltip}: ${sourceName}` : tooltip, tooltip, kind: 'status' }
}

import { vi } from 'vitest'
import type { SpeakerIdentificationConfig } from '#shared/speakers/speaker-identification.ts'
import { formatMessage } from '../../core/log/format-message.ts'
import { queueLog } from '../../core/log/main-log.ts'
import { SpeakerIdentificationService } from '../speaker-identification.ts'

export const ALL_SOURCES = { enabled: true, zoom: true, teams: true, meet: true, meetAx: true }

/** A service in a recording whose own time runs with the faked clock, which this sets to 0. */
export function beginNamedRecording(config: Partial<SpeakerIdentificationConfig> = {}, service = new SpeakerIdentificationService()) {
  vi.setSystemTime(0)
  service.setConfig({ ...ALL_SOURCES, ...config })
  service.beginRecording({ identifySpeakersByName: true, meetingId: 'm1' })
  service.noteAudioDelivered({ wallMs: 0, recordingMs: 0 })
  /** Lets a sentence of two seconds pass on the far side, and answers with the name that it gets. */
  const nameOfNextSentence = () => {
    const startMs = Date.now()
    vi.advanceTimersByTime(2000)
    return service.attribute({ track: 1, isFinal: true, startMs: startMs + 500, endMs: Date.now() })
  }
  return { service, nameOfNextSentence }
}

/** The lines of a mocked log that hold this text. */
export function logged(part: string): string[] {
  const lines = vi.mocked(queueLog).mock.calls.map(([, message, args]) => formatMessage(message, args))
  return lines.filter((line) => line.includes(part))
}

/** The fields of the events of this name in a mocked log. */
export function loggedEvents(event: string): Record<string, unknown>[] {
  return logged(`${event} {`).map((line) => JSON.parse(line.slice(event.length)) as Record<string, unknown>)
}

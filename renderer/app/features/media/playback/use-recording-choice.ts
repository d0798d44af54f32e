import { useState } from 'react'
import type { RecordingIndexEntry } from '#shared/media/meeting-recording.ts'
import type { RecordingChoice } from './recording-carousel.tsx'

/** Which recording is shown: the newest, unless the user has chosen; and one that is finished meanwhile comes to the front. */
export function useRecordingChoice(recordings: RecordingIndexEntry[]): RecordingChoice {
  const ids = recordings.map(({ sessionId }) => sessionId)
  const [selected, setSelected] = useState<string>()
  const [seen, setSeen] = useState<string[]>([])
  const unseen = ids.filter((id) => !seen.includes(id))
  if (unseen.length > 0) {
    if (seen.length > 0) setSelected(unseen.at(-1))
    setSeen([...seen, ...unseen])
  }
  const index = ids.findIndex((id) => id === selected)
  return { recordings, activeIndex: index < 0 ? ids.length - 1 : index, select: (chosen) => setSelected(ids[chosen]) }
}

import { RotateCw, TriangleAlert } from 'lucide-react'
import { Button } from '#packages/ui/index.ts'
import { RecordingStatusLine } from '../upload/recording-status-line.tsx'

interface PlaybackProblemProps {
  text: string
  retry?: { label: string; run: () => void; disabled?: boolean }
}

/** Says why something does not play, and offers another try where that may help. */
export function PlaybackProblem({ text, retry }: PlaybackProblemProps) {
  const action = retry && (
    <Button variant="outline" size="sm" disabled={retry.disabled} onClick={retry.run}>
      <RotateCw aria-hidden />
      {retry.label}
    </Button>
  )
  return (
    <RecordingStatusLine icon={<TriangleAlert />} tone="warning" action={action}>
      {text}
    </RecordingStatusLine>
  )
}

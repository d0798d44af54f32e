import { MonitorDot } from 'lucide-react'
import type { ComponentProps } from 'react'
import { Button, RoomAside, useHasRoomAside } from '#packages/ui/index.ts'
import { TopBarCenter } from '../../../base/top-bar/top-bar-slots.tsx'
import { PICKER_TITLE, SOUND_NOTE, WindowCapturePickerDialog } from '../../media/picker/window-capture-picker-dialog.tsx'

interface SourceQuestionProps extends ComponentProps<typeof WindowCapturePickerDialog> {
  /** The question will open by itself as soon as the recording is under way. */
  isComing: boolean
}

/** Asks what to film, beside the page. Where there is no room for that, it is a line in the top bar until the user presses it. */
export function SourceQuestion({ open, isComing, takesKeyboard = false, onOpenChange, ...picker }: SourceQuestionProps) {
  const hasRoom = useHasRoomAside()
  const isLine = open && !takesKeyboard && !hasRoom
  return (
    <>
      {/* The focus doesn't tell a screen reader of it. */}
      <p role="status" className="sr-only">
        {open && `${PICKER_TITLE}. ${SOUND_NOTE}`}
      </p>
      {isLine && (
        <TopBarCenter>
          <Button variant="outline" size="sm" onClick={() => onOpenChange(true)} className="mt-2 rounded-full">
            <MonitorDot aria-hidden />
            {PICKER_TITLE}
          </Button>
        </TopBarCenter>
      )}
      {isComing && <RoomAside />}
      <WindowCapturePickerDialog {...picker} open={open && !isLine} takesKeyboard={takesKeyboard} onOpenChange={onOpenChange} />
    </>
  )
}

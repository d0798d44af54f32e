/*
 * Offers three stored choices for recorded meeting video, namely format, resolution and bitrate,
 * and a button that reveals the output. The choices go through the same small hook, which reads
 * the stored value, tries to store a new one and moves the control only if that worked. They share
 * one failure line, while the button has its own.
 */
import { useMutation } from '@tanstack/react-query'
import { FolderOpen } from 'lucide-react'
import { useState } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { Button, SegmentedControl } from '#packages/ui/index.ts'
import {
  getMeetingMediaCaptureVideoBitrate,
  getMeetingMediaRecordingFormat,
  getMeetingMediaRecordingResolution,
  RESOLUTION_OPTIONS,
  setMeetingMediaCaptureVideoBitrate,
  setMeetingMediaRecordingFormat,
  setMeetingMediaRecordingResolution
} from '../../media/recording-options.ts'
import { FailureLine } from '../failure-line.tsx'
import { OptionSelect } from '../option-select.tsx'
import { SettingsRow, SettingsSection } from '../settings-layout.tsx'

const FORMAT_OPTIONS = [
  { value: 'webm', label: translate('desktop:meetingMedia.webm', 'WebM') },
  { value: 'mp4', label: translate('desktop:meetingMedia.mp4', 'MP4') }
]

/**
 * The const assertion keeps the values as literals such as '600k' instead of widening them to
 * string, so they can be checked against the type of the stored bitrate.
 */
const CAPTURE_VIDEO_BITRATE_OPTIONS = [
  { value: 'auto', label: translate('desktop:meetingMedia.captureBitrateAuto', 'Auto (default)') },
  { value: '600k', label: translate('desktop:meetingMedia.captureBitrate600k', '600 kbps') },
  { value: '1m', label: translate('desktop:meetingMedia.captureBitrate1m', '1 Mbps') },
  { value: '2m', label: translate('desktop:meetingMedia.captureBitrate2m', '2 Mbps') },
  { value: '4m', label: translate('desktop:meetingMedia.captureBitrate4m', '4 Mbps') }
] as const

const FORMAT_LABEL = translate('desktop:meetingMedia.formatLabel', 'Recording format')
const RESOLUTION_LABEL = translate('desktop:meetingMedia.resolutionLabel', 'Recording resolution')
const BITRATE_LABEL = translate('desktop:meetingMedia.captureBitrateLabel', 'Capture video bitrate')

/** How meeting video is encoded, and the way to its files. */
export function MeetingMediaPocSection() {
  // Shared by the three choices: the latest failure replaces an earlier one, and a success in any
  // of them clears the line.
  const [failure, setFailure] = useState<Error | null>(null)
  const [format, chooseFormat] = useStoredOption(getMeetingMediaRecordingFormat, setMeetingMediaRecordingFormat, setFailure)
  const [resolution, chooseResolution] = useStoredOption(getMeetingMediaRecordingResolution, setMeetingMediaRecordingResolution, setFailure)
  const [bitrate, chooseBitrate] = useStoredOption(getMeetingMediaCaptureVideoBitrate, setMeetingMediaCaptureVideoBitrate, setFailure)
  // A rejected call ends up in reveal.error, which is shown under the button, so mutate needs no
  // catch of its own.
  const reveal = useMutation({ mutationFn: () => window.desktopBridge.meetingMediaPoc.revealOutput() })
  // The control shows a pick before it is kept, so after a failure a new one takes its place.
  const [refusedFormats, setRefusedFormats] = useState(0)

  function pickFormat(picked: string): void {
    // The control reports a plain string, so the comparison narrows it to the two known formats,
    // and anything else is ignored. The order matters: chooseFormat runs for a known format alone,
    // and the count rises just when it returns false. The count is the control's key, so going
    // from 0 to 1 mounts a fresh control, which starts from the unchanged format.
    if ((picked === 'webm' || picked === 'mp4') && !chooseFormat(picked)) setRefusedFormats(refusedFormats + 1)
  }

  return (
    <SettingsSection
      id="meetingMediaPoc"
      title={translate('desktop:meetingMedia.formatTitle', 'Meeting video recording')}
      description={translate(
        'desktop:meetingMedia.formatDescription',
        'Choose the video format for new recordings. Manage video recording and its default source in Settings → Recording.'
      )}
    >
      <SettingsRow
        title={FORMAT_LABEL}
        action={
          // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- the control draws its own element
          <SegmentedControl
            key={refusedFormats}
            role="group"
            aria-label={FORMAT_LABEL}
            size="sm"
            segments={FORMAT_OPTIONS}
            value={format}
            onChange={pickFormat}
          />
        }
      />
      <SettingsRow
        title={RESOLUTION_LABEL}
        description={translate(
          'desktop:meetingMedia.resolutionDescription',
          'Uses the highest supported resolution; lowers it if encoding cannot start.'
        )}
        action={
          <OptionSelect
            label={RESOLUTION_LABEL}
            options={RESOLUTION_OPTIONS}
            value={resolution}
            onChange={chooseResolution}
            className="w-40"
          />
        }
      />
      <SettingsRow
        title={BITRATE_LABEL}
        description={translate(
          'desktop:meetingMedia.captureBitrateDescription',
          'Target bitrate for recorded video; static screens often use less. Auto uses 4 Mbps at Full HD and 2.5 Mbps at HD. Playback keeps this video and only adds audio.'
        )}
        action={
          <OptionSelect
            label={BITRATE_LABEL}
            options={CAPTURE_VIDEO_BITRATE_OPTIONS}
            value={bitrate}
            onChange={chooseBitrate}
            className="w-40"
          />
        }
      />
      <div className="flex flex-col items-start gap-2 px-4 py-3 text-caption">
        <FailureLine text={failure?.message} />
        <Button variant="outline" onClick={() => reveal.mutate()}>
          <FolderOpen aria-hidden />
          {translate('desktop:meetingMedia.openRecordingsFolder', 'Open recordings folder')}
        </Button>
        <FailureLine text={reveal.error?.message} />
        <p className="text-secondary">
          {translate('desktop:meetingMedia.nextRecording', 'Changing this setting takes effect on the next recording.')}
        </p>
      </div>
    </SettingsSection>
  )
}

/** The value as it is stored, and the way to choose another, which answers whether that could be kept. */
function useStoredOption<Value>(get: () => Value, set: (value: Value) => void, setFailure: (failure: Error | null) => void) {
  // The getter is passed uncalled, so React runs it for the first render only. A value stored
  // elsewhere later does not show until the section is mounted again.
  const [value, setValue] = useState(get)
  function choose(chosen: Value): boolean {
    try {
      // Storing comes first because it may throw. The state is then left untouched, and the screen
      // goes on showing the value that is really in force.
      set(chosen)
      setValue(chosen)
      setFailure(null)
      return true
    } catch (error) {
      // The cast is not checked at run time; the failure line reads message from whatever was
      // thrown.
      setFailure(error as Error)
      return false
    }
  }
  // Without the const assertion the result would be an array of either type, and callers could not
  // take the value and the function apart by position.
  return [value, choose] as const
}

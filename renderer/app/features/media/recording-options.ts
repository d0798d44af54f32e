import { translate } from '#packages/i18n/index.ts'
import { readStoredText } from '../../base/storage/page-storage.ts'

const FORMAT_KEY = 'kiroa-desktop-meeting-media-recording-format'
export const RECORDING_FORMAT_CHANGE_EVENT = `${FORMAT_KEY}-change`

export const RESOLUTION_OPTIONS = [
  { value: '2160p', label: translate('desktop:meetingMedia.4kResolution', '4K UHD (2160p)') },
  { value: '1080p', label: translate('desktop:meetingMedia.1080pResolution', 'Full HD (1080p)') },
  { value: '720p', label: translate('desktop:meetingMedia.720pResolution', 'HD (720p)') }
] as const

export const { get: getMeetingMediaRecordingFormat, set: setMeetingMediaRecordingFormat } = storedOption({
  key: FORMAT_KEY,
  values: ['mp4', 'webm'],
  fallback: 'mp4',
  failure: 'Unable to save the recording format on this device.',
  changeEvent: RECORDING_FORMAT_CHANGE_EVENT
})

export const { get: getMeetingMediaRecordingResolution, set: setMeetingMediaRecordingResolution } = storedOption({
  key: 'kiroa-desktop-meeting-media-recording-resolution',
  values: RESOLUTION_OPTIONS.map(({ value }) => value),
  fallback: '1080p',
  failure: 'Unable to save the recording resolution on this device.'
})

export const { get: getMeetingMediaCaptureVideoBitrate, set: setMeetingMediaCaptureVideoBitrate } = storedOption({
  key: 'kiroa-desktop-meeting-media-capture-video-bitrate',
  values: ['auto', '600k', '1m', '2m', '4m'],
  fallback: 'auto',
  failure: 'Unable to save the capture video bitrate on this device.'
})

interface StoredOption<Value> {
  key: string
  values: readonly Value[]
  fallback: NoInfer<Value>
  /** What a choice fails with that cannot be kept. */
  failure: string
  changeEvent?: string
}

/** One choice of how meeting video is recorded on this device. */
function storedOption<const Value extends string>({ key, values, fallback, failure, changeEvent }: StoredOption<Value>) {
  return {
    get: (): Value => values.find((value) => value === readStoredText(localStorage, key)) ?? fallback,
    set: (value: Value): void => {
      try {
        localStorage.setItem(key, value)
      } catch {
        throw new Error(failure)
      }
      if (changeEvent) window.dispatchEvent(new Event(changeEvent))
    }
  }
}

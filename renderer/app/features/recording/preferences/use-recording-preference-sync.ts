import { useEffect } from 'react'
import { usePushToMain } from '../../../base/preferences/use-push-to-main.ts'
import { useCaptureGain } from './capture-gain.ts'
import { languagePreferenceForMode, useTranscriptionLanguageMode } from './transcription-language-mode.ts'
import { useTranscriptionPath } from './transcription-path.ts'

/** Tells the main process how the user wants meetings to be recorded. */
export function useRecordingPreferenceSync(): void {
  const { recording } = window.desktopBridge
  usePushToMain(useTranscriptionPath(), recording.setTranscriptionPath, '[RecordingPreference] Failed to push transcription path to main:')
  usePushToMain(
    useTranscriptionLanguageMode(),
    (mode) => recording.setGatewayLanguagePreference(languagePreferenceForMode(mode)),
    '[RecordingPreference] Failed to push transcription language preference to main:'
  )
  usePushToMain(useCaptureGain(), recording.setCaptureGain, '[RecordingPreference] Failed to push capture gain to main:')

  // The gain suits the device, so it stays when the user leaves.
  useEffect(
    () => () => void Promise.allSettled([recording.setTranscriptionPath(null), recording.setGatewayLanguagePreference(null)]),
    [recording]
  )
}

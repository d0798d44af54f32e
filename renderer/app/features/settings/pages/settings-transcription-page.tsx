/*
 * Lets testers override the transcription language and the capture path, and replay the
 * onboarding. Each override is read through a hook and written through its setter, with a sentinel
 * value in the select standing for no override. The page renders nothing unless the internal tools
 * are on.
 */
import { useNavigate } from '@tanstack/react-router'
import { RotateCcw } from 'lucide-react'
import { GATEWAY_DEEPGRAM_PATH, GATEWAY_ELEVENLABS_PATH, type TranscriptionPath } from '#packages/transcription-protocol/index.ts'
import { Button } from '#packages/ui/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { prepareOnboardingReplay } from '../../onboarding/prepare-onboarding-replay.ts'
import {
  setTranscriptionLanguageMode,
  useTranscriptionLanguageMode,
  type TranscriptionLanguageMode
} from '../../recording/preferences/transcription-language-mode.ts'
import { setTranscriptionPath, useTranscriptionPath } from '../../recording/preferences/transcription-path.ts'
import { MeetingMediaPocSection } from '../developer/meeting-media-poc-section.tsx'
import { OptionSelect, type SelectOption } from '../option-select.tsx'
import { SettingsPageShell, SettingsRow, SettingsSection } from '../settings-layout.tsx'
import { settingsPageLabel } from '../settings-pages.ts'
import { SETTINGS } from '../settings-registry.ts'
import { useSettingsVisibility } from '../use-settings-visibility.ts'

/**
 * A select needs a value for every option, so the absence of an override gets this name in the
 * interface only. With nothing stored the hook's result falls back to it. Choosing "single" stores
 * "single", and choosing this option again stores null, never the sentinel itself.
 */
const DEFAULT_LANGUAGE_MODE = 'rollout-default'
const DEFAULT_PATH = 'rollout-default'

const LANGUAGE_OPTIONS: SelectOption<TranscriptionLanguageMode | typeof DEFAULT_LANGUAGE_MODE>[] = [
  { value: DEFAULT_LANGUAGE_MODE, label: 'Use rollout default' },
  { value: 'single', label: 'English (best quality)' },
  { value: 'multilingual', label: 'Multi-language' }
]

/**
 * The row under "Capture path" takes its description from the entry whose value matches the
 * current path, so a new path needs an entry here to be both selectable and described.
 */
const OPTIONS: SelectOption<TranscriptionPath | typeof DEFAULT_PATH>[] = [
  { value: DEFAULT_PATH, label: 'Use rollout default', description: "Use the gateway's own default model." },
  { value: GATEWAY_DEEPGRAM_PATH, label: 'Gateway + Deepgram', description: 'Use the gateway with Deepgram Nova-3.' },
  {
    value: GATEWAY_ELEVENLABS_PATH,
    label: 'Gateway + ElevenLabs Scribe v2',
    description: 'Use the gateway with ElevenLabs Scribe v2 realtime.'
  }
]

/** The developer tools, for those who test the app. What they choose holds on this device, from the next recording on. */
export function SettingsTranscriptionPage() {
  // Meeting video alone brings nothing onto this page: its section also needs the internal flag,
  // because of the early return below.
  const { internal: isInternalToolsEnabled, meetingVideoEnabled } = useSettingsVisibility()
  // The fallback applies to null and undefined alike, so the select is always given a value.
  const languageMode = useTranscriptionLanguageMode() ?? DEFAULT_LANGUAGE_MODE
  const path = useTranscriptionPath() ?? DEFAULT_PATH
  const navigate = useNavigate()
  // Must stay below the hooks. React needs the same hooks in the same order on each render, and
  // the flag may change while the page is mounted.
  if (!isInternalToolsEnabled) return null

  function replayOnboarding(): void {
    // The storage is prepared before the navigation starts, so that the onboarding opens on the
    // prepared state and not on what an earlier run left.
    prepareOnboardingReplay(sessionStorage, localStorage)
    // The click handler doesn't wait for the navigation. Its promise goes to detach together with
    // a label saying what was being done.
    detach(navigate({ to: '/onboarding' }), 'open the onboarding')
  }

  return (
    <SettingsPageShell title={settingsPageLabel('/settings/transcription')} description="Internal controls for testing desktop behavior.">
      <SettingsSection id="language" title="Language">
        <SettingsRow
          title={SETTINGS.language.title}
          description={SETTINGS.language.description}
          action={
            <OptionSelect
              label={SETTINGS.language.title}
              options={LANGUAGE_OPTIONS}
              value={languageMode}
              onChange={(mode) => setTranscriptionLanguageMode(mode === DEFAULT_LANGUAGE_MODE ? null : mode)}
            />
          }
        />
      </SettingsSection>
      <SettingsSection id="capturePath" title="Capture path">
        <SettingsRow
          title="Path"
          description={OPTIONS.find(({ value }) => value === path)?.description}
          action={
            <OptionSelect
              label="Path"
              options={OPTIONS}
              value={path}
              onChange={(chosen) => setTranscriptionPath(chosen === DEFAULT_PATH ? null : chosen)}
            />
          }
        />
      </SettingsSection>
      <SettingsSection id="onboarding" title="Onboarding" description={SETTINGS.onboarding.description}>
        <div className="px-4 py-3">
          <Button variant="outline" onClick={replayOnboarding}>
            <RotateCcw aria-hidden />
            {SETTINGS.onboarding.title}
          </Button>
        </div>
      </SettingsSection>
      {meetingVideoEnabled && <MeetingMediaPocSection />}
    </SettingsPageShell>
  )
}

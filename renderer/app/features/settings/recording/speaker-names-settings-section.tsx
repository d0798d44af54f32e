/*
 * Lets the user turn speaker names on or off and shows what each source of names still needs. The
 * switch works on the notification preferences, while the rows below it follow the speaker
 * identification status. With the switch off both rows are hidden. A feature flag says whether
 * Google Meet belongs to the accessibility row, and it also bears on whether the extension is
 * offered.
 */
import { ExternalLink, Users } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'
import { Button, ConferencingProviderIcon, Switch } from '#packages/ui/index.ts'
import { FeatureFlag } from '../../../base/feature-flags/feature-flag.ts'
import { useFeatureFlag } from '../../../base/feature-flags/use-feature-flag.ts'
import { useNotificationPreferences } from '../../../base/preferences/use-notification-preferences.ts'
import { TitleWithInfo } from '../../onboarding/title-with-info.tsx'
import { useSpeakerIdentificationStatus } from '../../speakers/use-speaker-identification-status.ts'
import { RowIcon } from '../row-of.tsx'
import { SettingsRow, SettingsSection } from '../settings-layout.tsx'
import { extensionRow, type ExtensionRowChoice } from './extension-row.ts'

/**
 * These values pick the logos, and a list of them is drawn from left to right in its own order.
 */
type Provider = 'zoom' | 'teams' | 'gmeet'

/** Whether the transcript names who speaks, and how ready the sources of the names are. */
export function SpeakerNamesSettingsSection() {
  const { preferences, isLoading, setIdentifySpeakersByName } = useNotificationPreferences()
  // One status feeds both rows: its accessibility field the first, its bridge and extension fields
  // the second.
  const { status, requestAccessibility, isRequestingAccessibility, installExtension } = useSpeakerIdentificationStatus()
  // Anything but true counts as off, so an undefined flag gives the texts without Google Meet.
  const meetReaderOn = useFeatureFlag(FeatureFlag.SPEAKER_IDENTIFICATION_MEET_AX_V_OCT2026) === true
  // Names count as on until the preferences say otherwise. During loading the switch therefore
  // shows on but can't be used, and the rows beneath are already in place.
  const identifyByName = preferences?.identifySpeakersByName ?? true
  // Take a bridge that is available, with no extension connected and no suggestion. With the flag
  // on this is null and no row appears; with it off the result is an install row without a
  // browser. A suggestion gives an install row in both cases.
  const extension = extensionRow(status, meetReaderOn)

  // An unknown status differs from "unsupported", so the accessibility row shows its setup button
  // before the status arrives. The extension row waits, because extensionRow returns null without
  // a status.
  return (
    <SettingsSection title={translate('desktop:settings.speakerNames.section', 'Speaker names')}>
      <SettingsRow
        id="identifySpeakersByName"
        title={translate('desktop:settings.speakerNames.title', 'Identify speakers by name')}
        description={translate('desktop:settings.speakerNames.description', 'Shows who said what in your transcripts.')}
        leading={<RowIcon icon={Users} />}
        action={
          <Switch
            aria-label={translate('desktop:settings.speakerNames.switchLabel', 'Identify speakers by name')}
            checked={identifyByName}
            disabled={isLoading}
            onCheckedChange={setIdentifySpeakersByName}
          />
        }
      />
      {identifyByName && status?.accessibility !== 'unsupported' && (
        <AccessibilityRow
          meetReaderOn={meetReaderOn}
          isGranted={status?.accessibility === 'granted'}
          isRequesting={isRequestingAccessibility}
          onRequest={requestAccessibility}
        />
      )}
      {identifyByName && extension && <ExtensionRow choice={extension} onInstall={installExtension} />}
    </SettingsSection>
  )
}

interface AccessibilityRowProps {
  meetReaderOn: boolean
  /**
   * False also while the status is unknown.
   */
  isGranted: boolean
  /**
   * Disables the button, so that a second click can't start another request.
   */
  isRequesting: boolean
  /**
   * Gives nothing back: the outcome reaches the row through isGranted.
   */
  onRequest: () => void
}

/**
 * One flag picks the title, the info text and the logos. They must change together, or the row
 * would name apps that its logos don't show.
 */
function AccessibilityRow({ meetReaderOn, isGranted, isRequesting, onRequest }: AccessibilityRowProps) {
  const title = meetReaderOn
    ? translate('desktop:settings.speakerNames.accessibilityAppsWithMeet', 'Zoom, Teams, and Google Meet')
    : translate('desktop:settings.speakerNames.accessibilityApps', 'Zoom and Teams')
  const info = meetReaderOn
    ? translate(
        'desktop:settings.speakerNames.accessibilityInfoWithMeet',
        'Kiroa reads only participant names and who’s talking. Google Meet works in Chrome.'
      )
    : translate('desktop:settings.speakerNames.accessibilityInfo', 'Kiroa reads only participant names and who’s talking.')
  return (
    <SettingsRow
      id="speakerNamesAccessibility"
      title={
        <TitleWithInfo
          title={title}
          info={{ label: translate('desktop:settings.speakerNames.accessibilityInfoLabel', 'About Accessibility access'), text: info }}
        />
      }
      description={translate('desktop:settings.speakerNames.accessibilityDescription', 'Uses Accessibility access')}
      leading={<ProviderLogos providers={meetReaderOn ? ['zoom', 'teams', 'gmeet'] : ['zoom', 'teams']} />}
      action={
        isGranted ? (
          <span className="text-table-cell text-secondary">{translate('desktop:settings.speakerNames.enabled', 'Enabled')}</span>
        ) : (
          <Button variant="outline" disabled={isRequesting} onClick={onRequest}>
            {translate('desktop:settings.speakerNames.setUp', 'Set up')}
          </Button>
        )
      }
    />
  )
}

function ExtensionRow({ choice, onInstall }: { choice: ExtensionRowChoice; onInstall: () => void }) {
  // Only the install choice has a browser, so the kind is checked first. A connected extension
  // gives false and an install without a suggestion gives null; both lead to the plain "Google
  // Meet" title.
  const browser = choice.kind === 'install' && choice.browser
  return (
    <SettingsRow
      id="speakerNamesExtension"
      title={
        browser
          ? translate('desktop:settings.speakerNames.meetInBrowser', 'Google Meet in {{browser}}', { browser })
          : translate('desktop:settings.speakerNames.meet', 'Google Meet')
      }
      description={translate('desktop:settings.speakerNames.extensionDescription', 'Uses the Kiroa extension')}
      leading={<ProviderLogos providers={['gmeet']} />}
      action={
        choice.kind === 'connected' ? (
          <span className="flex items-center gap-1.5 text-table-cell text-secondary">
            <span aria-hidden className="size-1.5 rounded-full bg-(--text-success)" />
            {translate('desktop:settings.speakerNames.connected', 'Connected')}
          </span>
        ) : (
          <Button variant="outline" onClick={onInstall}>
            {translate('desktop:settings.speakerNames.install', 'Install')}
            <ExternalLink aria-hidden />
          </Button>
        )
      }
    />
  )
}

/** As wide as an icon's tile, so that the titles of all rows stand in one line. */
function ProviderLogos({ providers }: { providers: Provider[] }) {
  // The width is fixed and the logos overlap. On Tailwind's default scale two of them take 20 + 20
  // - 6 = 34 of the 36 pixels. Three take 48 and, being centred, reach 6 pixels past either side
  // without moving the title.
  return (
    <span aria-hidden className="flex w-9 shrink-0 justify-center -space-x-1.5">
      {providers.map((provider) => (
        <span key={provider} className="flex size-5 shrink-0 items-center justify-center rounded-full border bg-primary">
          <ConferencingProviderIcon provider={provider} decorative className="size-3" />
        </span>
      ))}
    </span>
  )
}

/*
 * Offers a slider for the capture gain and a way back to the default. The component keeps no copy
 * of the gain: the slider and the button write through setCaptureGain, and the figure, the thumb
 * and the button's disabled state all follow what useCaptureGain returns.
 */
import { Mic } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'
import { Button, Slider } from '#packages/ui/index.ts'
import { DEFAULT_CAPTURE_GAIN, MAX_CAPTURE_GAIN, MIN_CAPTURE_GAIN } from '#shared/recording/capture-gain.ts'
import { setCaptureGain, useCaptureGain } from '../../recording/preferences/capture-gain.ts'
import { rowOf } from '../row-of.tsx'
import { SettingsRow, SettingsSection } from '../settings-layout.tsx'

/** How loud the sound is recorded. A recording that runs follows at once. */
export function AudioSection() {
  // No stored gain means the default. Resetting stores null and not the default number, so the
  // device follows the shared constant even if that changes.
  const gain = useCaptureGain() ?? DEFAULT_CAPTURE_GAIN
  // The slider works with a list of values, here of one. The check is against undefined, so a gain
  // of 0 would still be passed on.
  return (
    <SettingsSection title={translate('desktop:settings.recording.audioSection', 'Audio')}>
      <div>
        <SettingsRow
          {...rowOf('recordingVolume', Mic)}
          action={<span className="text-table-cell font-medium tabular-nums">{gain.toFixed(1)}×</span>}
        />
        <div className="flex flex-col gap-2 pt-2 pr-4 pb-3 pl-17">
          <Slider
            aria-label="Recording volume"
            min={MIN_CAPTURE_GAIN}
            max={MAX_CAPTURE_GAIN}
            step={0.1}
            value={[gain]}
            onValueChange={([chosen]) => chosen !== undefined && setCaptureGain(chosen)}
          />
          <div className="flex justify-between pt-1 text-caption text-secondary">
            <span>Quieter</span>
            <span>Louder</span>
          </div>
          <div className="flex items-center gap-4">
            <p className="flex-1 text-caption text-secondary">
              Turn up quiet voices, or lower the volume if audio sounds distorted. Changes apply immediately and are saved on this device.
            </p>
            <Button variant="outline" disabled={gain === DEFAULT_CAPTURE_GAIN} onClick={() => setCaptureGain(null)}>
              Reset to default
            </Button>
          </div>
        </div>
      </div>
    </SettingsSection>
  )
}

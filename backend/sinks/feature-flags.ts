import type { Records } from '../storage/records.ts'

/** A flag's value, or the data that a switched-on flag carries. */
export type FlagSetting = boolean | { payload: unknown }

/** The app's features, all switched on but those that only its makers look at. */
const DEFAULT_FLAGS: Record<string, FlagSetting> = {
  internal_diagnostics_overlay: false,
  'desktop-live-meeting-workspace-vsep2026': true,
  'desktop-imessage-photon-readiness-vsep2026': true,
  'desktop-bot-recording-on-demand-voct2026': true,
  'desktop-meeting-video-recording-voct2026': true,
  'desktop-echo-cancellation-voct2026': true,
  'desktop-echo-cancellation-same-device-bypass-voct2026': false,
  'desktop-echo-cancellation-stock-config-voct2026': false,
  'desktop-speaker-identification-voct2026': true,
  'desktop-speaker-identification-meet-ax-voct2026': true,
  'desktop-preferences-sync-voct2026': true
}

/** The feature flags as the analytics service would give them to everyone. */
export class FeatureFlags {
  readonly #records: Records

  constructor(records: Records) {
    this.#records = records
  }

  get settings(): Record<string, FlagSetting> {
    const changed = this.#records.of('feature_flag').all()
    return { ...DEFAULT_FLAGS, ...Object.fromEntries(changed.map(({ id, setting }) => [id, setting])) }
  }

  set(settings: Record<string, FlagSetting>): void {
    for (const [id, setting] of Object.entries(settings)) this.#records.of('feature_flag').put({ id, setting })
  }

  /** The flags in the form that the analytics client reads. */
  toAnswer(): Record<string, unknown> {
    const flags = Object.entries(this.settings).map(([key, setting], index) => {
      const payload = typeof setting === 'object' ? { payload: JSON.stringify(setting.payload) } : {}
      const flag = {
        key,
        enabled: setting !== false,
        reason: { code: 'condition_match', condition_index: 0, description: 'Set in the development backend' },
        metadata: { id: index + 1, version: 1, ...payload }
      }
      return [key, flag] as const
    })
    return { errorsWhileComputingFlags: false, flags: Object.fromEntries(flags), requestId: crypto.randomUUID() }
  }
}

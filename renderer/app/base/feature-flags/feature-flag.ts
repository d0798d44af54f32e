/** The features that can be switched from outside, by the names under which the analytics service knows them. */
export const FeatureFlag = {
  INTERNAL_DIAGNOSTICS_OVERLAY: 'internal_diagnostics_overlay',
  LIVE_MEETING_WORKSPACE: 'desktop-live-meeting-workspace-vsep2026',
  IMESSAGE_PHOTON_READINESS_V_SEP2026: 'desktop-imessage-photon-readiness-vsep2026',
  BOT_RECORDING_ON_DEMAND_V_OCT2026: 'desktop-bot-recording-on-demand-voct2026',
  MEETING_VIDEO_RECORDING_V_OCT2026: 'desktop-meeting-video-recording-voct2026',
  ECHO_CANCELLATION_V_OCT2026: 'desktop-echo-cancellation-voct2026',
  ECHO_CANCELLATION_SAME_DEVICE_BYPASS_V_OCT2026: 'desktop-echo-cancellation-same-device-bypass-voct2026',
  ECHO_CANCELLATION_STOCK_CONFIG_V_OCT2026: 'desktop-echo-cancellation-stock-config-voct2026',
  SPEAKER_IDENTIFICATION_V_OCT2026: 'desktop-speaker-identification-voct2026',
  SPEAKER_IDENTIFICATION_MEET_AX_V_OCT2026: 'desktop-speaker-identification-meet-ax-voct2026',
  PREFERENCES_SYNC_V_OCT2026: 'desktop-preferences-sync-voct2026'
} as const

/**
 * The union of the flag names as the service knows them, not of the keys:
 * 'internal_diagnostics_overlay' belongs to it, 'INTERNAL_DIAGNOSTICS_OVERLAY' does not. It rests
 * on the `as const` above, without which it would widen to string and accept any text. Sharing the
 * object's name lets one import serve as value and type.
 */
export type FeatureFlag = (typeof FeatureFlag)[keyof typeof FeatureFlag]

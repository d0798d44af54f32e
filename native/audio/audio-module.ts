export const AUDIO_OUTPUT_TYPES = ['speaker', 'headphones', 'bluetooth', 'unknown'] as const
/** What the sound comes out of, as far as it matters: from a speaker, the microphone hears it again. */
export type AudioOutputType = (typeof AUDIO_OUTPUT_TYPES)[number]

export interface AudioDevice {
  deviceId: number
  /** Four characters as one number, such as "bltn", "usb " or "blue". */
  transportType: number
  /** In Hz. */
  nominalSampleRate: number
  alive?: boolean
  runningSomewhere?: boolean
}

/** The default devices at one moment. */
export interface AudioRouteSnapshot {
  output?: AudioDevice
  input?: AudioDevice
}

export interface AudioTapConfig {
  /** Processes whose sound is left out. */
  excludePIDs: readonly number[]
  /** Whether the tapped sound stays silent for the user. */
  mute: boolean
  /** The rate asked for, in Hz; the sound may come at another one. */
  sampleRate: number
  channels: number
}

export interface AudioTapStartError {
  stage: string
  /** The system's own error number. */
  status: number
}

/** One try to hear what the computer plays. */
export interface AudioTap {
  /** Answers false when the start is refused at once; otherwise `onStarted` tells how it went. Chunks are signed 16-bit mono. */
  start(
    config: AudioTapConfig,
    onData: (chunk: Buffer, sampleRate: number) => void,
    onStarted: (isStarted: boolean, status?: number) => void
  ): boolean
  stop(): void
  isRunning(): boolean
  /** Why the start was refused. */
  lastStartError?(): AudioTapStartError | undefined
}

export interface EchoCancelledCaptureConfig {
  excludePIDs: readonly number[]
  /** Begin with the echo canceller passing everything through. */
  bypass: boolean
  /** Run the echo canceller with its maker's settings. */
  stockConfig: boolean
}

/**
 * The microphone and the computer's own sound together, the second taken out of the first. A failure text is a reason,
 * optionally followed by a colon and the system's error number.
 */
export interface EchoCancelledCapture {
  /** Answers whether the start was scheduled. Chunks have two channels at 16 000 Hz: the microphone, then the computer. */
  start(
    config: EchoCancelledCaptureConfig,
    onAudio: (chunk: Buffer) => void,
    onStarted: (isStarted: boolean, failure?: string) => void,
    onError: (failure: string) => void,
    onStopped: () => void
  ): boolean
  /** Answers whether something has to end yet, of which `onStopped` tells. */
  stop(): boolean
  setBypass(isBypassed: boolean): void
  getStats(): unknown
  getInputDeviceId(): number
}

/**
 * The native audio module of macOS. Members marked as optional are missing from some of its versions; what comes back as
 * `unknown` has to be checked.
 */
export interface AudioModule {
  /** Whether programs can hear what the computer plays. */
  isAvailable(): boolean
  getAudioRouteSnapshot?(): AudioRouteSnapshot | undefined
  getAudioCapturePermissionStatus(): string
  requestAudioCapturePermission(onAnswer: (isGranted: boolean) => void): void
  getAudioOutputType(): AudioOutputType
  getAudioOutputDetails?(): unknown
  /** Calls back each time that the default microphone or the default output changes. There is one listener at a time. */
  onHeadphoneChange(listener: (outputType: AudioOutputType) => void): void
  removeHeadphoneChangeListener(): void
  createAudioTap(): AudioTap
  isEchoCancellationAvailable?(): boolean
  /** 0 when there is none. */
  getDefaultInputDeviceId?(): number
  /** 0 when there is none. */
  getDefaultOutputDeviceId?(): number
  createEchoCancelledCapture?(): EchoCancelledCapture
}

import type { AudioDevice, AudioModule, AudioOutputType, AudioRouteSnapshot, AudioTap, EchoCancelledCapture } from '../audio-module.ts'
import { DefaultDevices } from './default-devices.ts'
import { outputTypeOf, sampleRateOf, type SoundDevice } from '../sound-server.ts'
import { StandInAudioTap } from './stand-in-audio-tap.ts'
import { StandInEchoCancelledCapture } from './stand-in-echo-cancelled-capture.ts'

/** The ways in which a device is connected, by the word for it on Linux: the macOS word and its four-character code. */
const transports: Record<string, { name: string; code: string }> = {
  pci: { name: 'builtin', code: 'bltn' },
  usb: { name: 'usb', code: 'usb ' },
  bluetooth: { name: 'bluetooth', code: 'blue' },
  firewire: { name: 'firewire', code: '1394' }
}
const virtual = { name: 'virtual', code: 'virt' }

/**
 * Plays the native audio module of macOS on Linux: real sound from the sound server. Nobody has to be asked for it. What it
 * cannot do is to leave out the sound of single processes, and to mute what it taps.
 */
export class StandInAudioModule implements AudioModule {
  /** A device's number is its place here, from 1. */
  readonly #knownDevices: string[] = []
  readonly #devices = new DefaultDevices(() => this.#tellChange())
  #listener: ((outputType: AudioOutputType) => void) | undefined
  /** The default devices that the listener knows of. */
  #toldDevices = ''

  isAvailable(): boolean {
    return this.#devices.now.output !== undefined
  }

  isEchoCancellationAvailable(): boolean {
    return this.isAvailable()
  }

  getAudioCapturePermissionStatus(): string {
    return 'granted'
  }

  requestAudioCapturePermission(onAnswer: (isGranted: boolean) => void): void {
    onAnswer(true)
  }

  getAudioRouteSnapshot(): AudioRouteSnapshot {
    const { output, microphone } = this.#devices.now
    return { output: this.#describe(output), input: this.#describe(microphone) }
  }

  getDefaultInputDeviceId(): number {
    return this.#idOf(this.#devices.now.microphone)
  }

  getDefaultOutputDeviceId(): number {
    return this.#idOf(this.#devices.now.output)
  }

  getAudioOutputType(): AudioOutputType {
    return outputTypeOf(this.#devices.now.output)
  }

  getAudioOutputDetails(): unknown {
    return { type: this.getAudioOutputType(), transport: transportOf(this.#devices.now.output).name }
  }

  onHeadphoneChange(listener: (outputType: AudioOutputType) => void): void {
    this.#listener = listener
    this.#toldDevices = this.#defaultDeviceIds()
  }

  removeHeadphoneChangeListener(): void {
    this.#listener = undefined
  }

  createAudioTap(): AudioTap {
    return new StandInAudioTap(this.#devices)
  }

  createEchoCancelledCapture(): EchoCancelledCapture {
    return new StandInEchoCancelledCapture(this.getDefaultInputDeviceId(), this.#devices)
  }

  #tellChange(): void {
    const devices = this.#defaultDeviceIds()
    if (devices === this.#toldDevices) return
    this.#toldDevices = devices
    this.#listener?.(this.getAudioOutputType())
  }

  #defaultDeviceIds(): string {
    return `${this.getDefaultInputDeviceId()} ${this.getDefaultOutputDeviceId()}`
  }

  #describe(device: SoundDevice | undefined): AudioDevice | undefined {
    return (
      device && {
        deviceId: this.#idOf(device),
        transportType: Buffer.from(transportOf(device).code).readUInt32BE(),
        nominalSampleRate: sampleRateOf(device),
        alive: true,
        runningSomewhere: device.state === 'RUNNING'
      }
    )
  }

  #idOf(device: SoundDevice | undefined): number {
    if (!device) return 0
    // macOS takes the two sides of a headset for one device; Linux shows only that they are connected at one place.
    const { 'device.form_factor': form, 'device.bus_path': place } = device.properties
    const key = form === 'headset' && place ? place : device.name
    if (!this.#knownDevices.includes(key)) this.#knownDevices.push(key)
    return this.#knownDevices.indexOf(key) + 1
  }
}

function transportOf(device: SoundDevice | undefined): { name: string; code: string } {
  return transports[device?.properties['device.bus'] ?? ''] ?? virtual
}

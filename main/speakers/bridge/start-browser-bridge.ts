/*
 * Connects the speaker identification service with the browser extension. Starting it writes the
 * manifests, opens the socket and subscribes to the service's recording events; messages then flow
 * from the socket to the service's sink, and recording changes flow back to the clients. The
 * returned handle can repeat the installation, stop the server and report its state.
 */
import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import type { HostPlatform } from '#native/host/host-platform.ts'
import { DEV_EXTENSION_ID } from '#shared/speakers/bridge-protocol.ts'
import { buildSettings } from '../../core/build-settings.ts'
import { detach } from '../../core/detach.ts'
import { SPEAKER_IDENTIFICATION_EVENTS, type SpeakerIdentificationService } from '../speaker-identification.ts'
import { applyMeetBridgeMessage } from './apply-meet-bridge-message.ts'
import { BrowserBridgeServer, log } from './browser-bridge-server.ts'
import { allowedOriginsFrom, installNativeHostManifests } from './native-host-manifests.ts'

/**
 * The whole path must fit the server's limit of 103 bytes, so a longer name would leave less room
 * for the user data folder.
 */
const BRIDGE_SOCKET_FILE_NAME = 'kb.sock'

export interface BrowserBridgeSetup {
  service: SpeakerIdentificationService
  platform: HostPlatform
  userDataDir: string
  applicationSupportDir: string
  hostBinaryPath: string
  extensionIds: string
}

export interface BrowserBridgeHandle {
  /** Writes the manifests again, for a browser that has been installed since. */
  install(): void
  stop(): Promise<void>
  isListening(): boolean
  connectedClients(): number
}

/** Lets the browser extension reach the service, in the macOS edition. */
export function startBrowserBridge({
  service,
  platform,
  userDataDir,
  extensionIds,
  ...places
}: BrowserBridgeSetup): BrowserBridgeHandle | undefined {
  const { nativeHostName: hostName } = buildSettings
  if (platform !== 'darwin' || !hostName) return undefined
  // Configured ids win. Without them, a host name ending in .dev falls back to the development
  // extension, and any other gets no origins, so no manifest is written.
  const allowedOrigins = allowedOriginsFrom(extensionIds || (hostName.endsWith('.dev') ? DEV_EXTENSION_ID : ''))
  const recordFile = join(userDataDir, 'native-host-manifests.json')
  const install = () => void installNativeHostManifests({ ...places, hostName, allowedOrigins, recordFile })
  const server = new BrowserBridgeServer({
    socketPath: join(userDataDir, BRIDGE_SOCKET_FILE_NAME),
    onMessage(message) {
      // The sink is asked for anew with each message, because it may be absent. Messages that come
      // meanwhile are dropped, not kept for later.
      const sink = service.meetSink()
      if (sink) applyMeetBridgeMessage({ message, sink, now: Date.now() })
    }
  })

  install()
  let isListening = true
  // The flag is true until the start has settled. A stop in the meantime sets it to false, and the
  // &&= keeps a start that succeeds late from turning it back to true.
  const started = server.start().then((listens) => (isListening &&= listens))
  detach(started, 'start the browser bridge')
  // Each recording gets a fresh random id, which serves the message to the clients and is not kept
  // here.
  service.on(SPEAKER_IDENTIFICATION_EVENTS.RECORDING_STARTED, ({ meetIdentification }) =>
    server.setRecordingState({ recording: true, meetIdentification, recordingId: randomUUID() })
  )
  service.on(SPEAKER_IDENTIFICATION_EVENTS.RECORDING_STOPPED, () =>
    server.setRecordingState({ recording: false, meetIdentification: false })
  )
  log.info('Browser bridge wired (host %s)', hostName)
  return {
    install,
    stop() {
      isListening = false
      return server.stop()
    },
    isListening: () => isListening,
    connectedClients: () => server.connectedClients()
  }
}

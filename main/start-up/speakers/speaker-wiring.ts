/*
 * Connects the speaker identification service to what feeds it, namely the meeting-app readers and
 * the browser bridge, and to what the user sees of it, namely the access question, the extension
 * offer and the status. `wireSpeakerIdentification` attaches the lasting listeners, and
 * `registerSpeakerIdentificationHandlers` answers the page. Both work on the same prompt and
 * bridge, held in this module. During a recording each wish for a reader passes through `gated`,
 * which either creates one or puts the question.
 */
import { join } from 'node:path'
import { bundledProgramsFolder } from '#native/audio/bundled-programs.ts'
import { hostPlatform } from '#native/host/host-platform.ts'
import { app } from '#native/shell/app.ts'
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import type { MeetingApp, SpeakerIdentificationStatus } from '#shared/speakers/speaker-identification.ts'
import { buildSettings } from '../../core/build-settings.ts'
import { answerMainWindow } from '../../core/channels/page-calls.ts'
import { detach } from '../../core/detach.ts'
import { messageOf } from '../../core/errors/message-of.ts'
import { getMainWindow } from '../../core/main-window/current-main-window.ts'
import { macSystem, permissions } from '../../core/permissions/permissions.ts'
import { AUTH_EVENTS, authEmitter } from '../../core/session/auth-events.ts'
import { meetingDetectionService } from '../../meetings/detection/meeting-detection-service.ts'
import { recordingNubService } from '../../windows/nub/recording-nub-service.ts'
import { systemAudioPermissionOverlay } from '../../windows/permission-overlay/system-audio-permission-overlay.ts'
import { BROWSER_HOST_BINARY } from '../../speakers/bridge/native-host-manifests.ts'
import { startBrowserBridge, type BrowserBridgeHandle } from '../../speakers/bridge/start-browser-bridge.ts'
import { createMeetingAxReaderFactory } from '../../speakers/reader/meeting-ax-reader.ts'
import { spawnMeetingAxWorker } from '../../speakers/reader/spawn-meeting-ax-worker.ts'
import type { MeetingAppReaderFactory } from '../../speakers/speaker-event-sink.ts'
import { SPEAKER_IDENTIFICATION_EVENTS, speakerIdentification } from '../../speakers/speaker-identification.ts'
import { log } from '../../speakers/speaker-log.ts'
import {
  currentExtensionSuggestion,
  dismissExtensionSuggestion,
  installSpeakerNamesExtension,
  offerExtensionAfterCall
} from '../../speakers/extension-offer.ts'
import { watchMeetingAppsForSpeakerIdentification } from '../../speakers/meeting-app-watch.ts'
import { AccessibilityPrompt } from './accessibility-prompt.ts'

const MAX_MEETING_ID_LENGTH = 200

const prompt = new AccessibilityPrompt()
/**
 * Apps whose block has been logged in this recording. It keeps repeated attempts from filling the
 * log, and tells when an app becomes readable after all.
 */
const accessibilityBlockedApps = new Set<MeetingApp>()
/**
 * Stays undefined until the wiring has run, and for good if the bridge fails to start.
 */
let bridge: BrowserBridgeHandle | undefined
let wired = false

/**
 * Asks the system anew on each call, so access that is given in the middle of a recording takes
 * effect at the next attempt.
 */
const isAccessibilityTrusted = () => macSystem.isAccessibilityTrusted()
const isExtensionConnected = () => (bridge?.connectedClients() ?? 0) > 0

/** Joins speakers' names to their sources and to the questions that the user is asked about them. */
export function wireSpeakerIdentification(): void {
  // A second run would attach every listener twice and start a second bridge.
  if (wired) return
  wired = true
  speakerIdentification.on(SPEAKER_IDENTIFICATION_EVENTS.RECORDING_STARTED, () => {
    prompt.beginRecording()
    accessibilityBlockedApps.clear()
  })
  speakerIdentification.on(SPEAKER_IDENTIFICATION_EVENTS.RECORDING_STOPPED, (call) => {
    prompt.hide()
    // Without a bridge there is nothing for an extension to connect to, so none is offered. The
    // check is passed as a function because the answer can change while the offer is being
    // prepared.
    if (bridge) detach(offerExtensionAfterCall(call, isExtensionConnected), 'offer the browser extension')
  })
  recordingNubService.setSpeakerNamesPromptActions({
    allow() {
      // The nub does not wait for the outcome, so a failure is caught and logged here. The page's
      // request awaits the same function and gets the failure itself.
      askForAccess().catch((error: unknown) =>
        log.warn('Asking for Accessibility from the nub failed: %s', messageOf(error, String(error)))
      )
    },
    dismiss: () => prompt.dismiss()
  })
  watchMeetingAppsForSpeakerIdentification(speakerIdentification, meetingDetectionService)
  if (hostPlatform() === 'darwin') {
    const readers = createMeetingAxReaderFactory({ isAccessibilityTrusted, spawn: spawnMeetingAxWorker })
    speakerIdentification.setMeetingAppReaderFactory(gated(readers))
  }
  // The status, the gate and the login listener read this variable when they run, so they cope
  // with a bridge that is set last or not at all.
  bridge = tryToStartBridge()
  authEmitter.on(AUTH_EVENTS.LOGIN_SUCCESS, () => bridge?.install())
}

export function registerSpeakerIdentificationHandlers(): void {
  answerMainWindow(IPC_CHANNELS.SPEAKER_ID_GET_STATUS, getSpeakerIdentificationStatus)
  answerMainWindow(IPC_CHANNELS.SPEAKER_ID_REQUEST_ACCESSIBILITY, async () => {
    await askForAccess()
    // Read after the request has finished, so the page gets the state that the request led to.
    return getSpeakerIdentificationStatus()
  })
  answerMainWindow(IPC_CHANNELS.SPEAKER_ID_DISMISS_ACCESSIBILITY_PROMPT, () => {
    prompt.dismiss()
    return { success: true }
  })
  answerMainWindow(IPC_CHANNELS.SPEAKER_ID_DISMISS_EXTENSION_SUGGESTION, (meetingId: unknown) => {
    // The page may send anything. An id of 200 characters still passes, one of 201 does not.
    if (typeof meetingId !== 'string' || !meetingId || meetingId.length > MAX_MEETING_ID_LENGTH) return { success: false }
    dismissExtensionSuggestion(meetingId)
    return { success: true }
  })
  answerMainWindow(IPC_CHANNELS.SPEAKER_ID_INSTALL_EXTENSION, async () => {
    await installSpeakerNamesExtension()
    return { success: true }
  })
}

function getSpeakerIdentificationStatus(): SpeakerIdentificationStatus {
  // Read once, so that the connection shown and the suggestion derived from it can't disagree
  // within one answer.
  const extensionConnected = isExtensionConnected()
  return {
    accessibility: hostPlatform() !== 'darwin' ? 'unsupported' : isAccessibilityTrusted() ? 'granted' : 'not-granted',
    extensionConnected,
    bridgeAvailable: bridge !== undefined,
    extensionSuggestion: currentExtensionSuggestion(extensionConnected)
  }
}

function askForAccess(): Promise<boolean> {
  return permissions.requestAccessibilityPermission(() => systemAudioPermissionOverlay.present(getMainWindow(), 'accessibility'))
}

/** Makes no reader without Accessibility access, but asks the user for it. */
function gated(createReader: MeetingAppReaderFactory): MeetingAppReaderFactory {
  // Runs for each wish, not once per recording, which is how an app refused at first can get its
  // reader later.
  return (wish) => {
    const { diagnostics, source } = wish.sink
    if (isAccessibilityTrusted()) {
      // `delete` is true only if the app was blocked before, so the unblocking is logged once, and
      // never for an app that was readable from the start.
      if (accessibilityBlockedApps.delete(wish.app))
        diagnostics.write('speaker-source-unblocked', { source, reason: 'accessibility_granted' })
      // Does nothing unless the question is showing.
      prompt.hide()
      return createReader(wish)
    }
    diagnostics.setReaderStatus(source, 'accessibility_not_granted')
    if (!accessibilityBlockedApps.has(wish.app))
      diagnostics.write('speaker-source-blocked', { source, reason: 'accessibility_not_granted' })
    accessibilityBlockedApps.add(wish.app)
    // Meet is the exception because a connected extension can report its speakers without
    // Accessibility access. For other apps the question is put whatever the extension does; the
    // prompt itself limits how often.
    if (wish.app !== 'meet' || !isExtensionConnected()) prompt.maybePromptForAccessibility(wish.app)
    return null
  }
}

function tryToStartBridge(): BrowserBridgeHandle | undefined {
  // A bridge that fails to start costs only the extension: the error is logged, the status reports
  // bridgeAvailable as false, and the readers still work.
  try {
    return startBrowserBridge({
      service: speakerIdentification,
      platform: hostPlatform(),
      userDataDir: app.getPath('userData'),
      applicationSupportDir: app.getPath('appData'),
      hostBinaryPath: join(bundledProgramsFolder(), 'browser-host', BROWSER_HOST_BINARY),
      extensionIds: buildSettings.extensionIds
    })
  } catch (error) {
    log.warn('Browser bridge failed to start: %s', messageOf(error, String(error)))
    return undefined
  }
}

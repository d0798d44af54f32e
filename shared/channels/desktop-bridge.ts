/*
 * Types the object through which the main window's page reaches the main process. Most members
 * borrow their signature from the channel tables by channel name, so a changed argument or answer
 * there changes the member here and shows up at its callers when types are checked. Invoke members
 * give a promise, Send members give nothing back, and subscriptions return the function that ends
 * them. A few methods are written out by hand because the page passes separate values where the
 * channel takes one object.
 */
import type { ConversationToEvaluate } from '../texts/conversations.ts'
import type { RecordingMode } from '../recording/recording-state.ts'
import type {
  EventChannel,
  EventChannels,
  InvokeAnswer,
  InvokeArguments,
  InvokeChannel,
  SendChannel,
  SendChannels
} from './channel-contract.ts'

/** A call that the main process answers. It fails where the answer's type leaves no room for a refusal. */
type Invoke<C extends InvokeChannel> = (...args: InvokeArguments<C>) => Promise<InvokeAnswer<C>>

/** A message without an answer. */
type Send<C extends SendChannel> = SendChannels[C]

/** Hears a message of the main process until the function it returns is called. */
type Subscribe<C extends EventChannel> = (callback: EventChannels[C]) => () => void

/** The same for a message that says nothing but its name. */
type SubscribeToSignal = (callback: () => void) => () => void

/** All that the main window's page can ask of the main process, and hear from it. */
export interface DesktopBridge {
  /** The app's edition: "darwin" or "win32". */
  readonly platform: string

  /**
   * `login` resolves without a value. The signed-in user comes with `onAuthSuccess` and the reason
   * for a failure with `onAuthError`, so subscribe to both before calling it.
   */
  auth: {
    login: Invoke<'auth:login'>
    logout: Invoke<'auth:logout'>
    getToken: Invoke<'auth:get-token'>
    getSession: Invoke<'auth:get-session'>
    isAuthenticated: Invoke<'auth:is-authenticated'>
    onAuthSuccess: Subscribe<'auth:success'>
    onSessionExpired: Subscribe<'auth:session-expired'>
    onAuthError: Subscribe<'auth:error'>
  }

  /**
   * A refusal resolves as an IpcResult instead of rejecting, so the answer has to be looked at; a
   * catch alone would miss it.
   */
  openExternal: Invoke<'shell:open-external'>
  openInBrowser: Invoke<'shell:open-in-browser'>
  apiFetch: Invoke<'api:fetch'>

  /**
   * Only `save` can answer with a refusal; the other three reject when they fail. `load` gives
   * null when there is no record to return.
   */
  noteDraft: {
    load: Invoke<'note-draft:load'>
    listUnsent: Invoke<'note-draft:list-unsent'>
    save: Invoke<'note-draft:save'>
    delete: Invoke<'note-draft:delete'>
  }

  recording: {
    /**
     * The channel takes one RecordingStartRequest, so these values have to be gathered into it.
     * `meetingId` must be passed even when there is none, as null. To give a session id without
     * key terms or a title, pass undefined in their places: `startRecording(null, mode, undefined,
     * undefined, sessionId)`.
     */
    startRecording(
      meetingId: string | null,
      mode: RecordingMode,
      keyterms?: string[],
      meetingTitle?: string,
      sessionId?: string
    ): Promise<InvokeAnswer<'recording:start'>>
    /**
     * Comes first when the user presses record, since speech is kept from this call on. For a note
     * without a meeting, `meetingMade` then ties the note id to its meeting id; `discard` drops
     * what was kept when no recording follows.
     */
    hearAhead: Invoke<'recording:hear-ahead'>
    meetingMade: Invoke<'recording:meeting-made'>
    discard: Invoke<'recording:discard'>
    /**
     * A successful result is not yet a promise to retry: with `isWaiting` false the main process
     * will not try the start again.
     */
    startLater: Invoke<'recording:start-later'>
    /**
     * The id may be left out here, while the channel expects a StoppedRecording object.
     */
    stopRecording(meetingId?: string): Promise<InvokeAnswer<'recording:stop'>>
    getState: Invoke<'recording:get-state'>
    getDiagnostics: Invoke<'recording:get-diagnostics'>
    setEchoCancellationEnabled: Invoke<'recording:set-echo-cancellation-enabled'>
    setEchoCancellationSameDeviceBypass: Invoke<'recording:set-echo-cancellation-same-device-bypass'>
    setEchoCancellationStockConfig: Invoke<'recording:set-echo-cancellation-stock-config'>
    setSpeakerIdentificationConfig: Invoke<'recording:set-speaker-identification-config'>
    /**
     * Null is a choice of its own and has to be passed explicitly; leaving the argument out does
     * not type-check. The same holds for the next two setters.
     */
    setTranscriptionPath: Invoke<'recording:set-transcription-path'>
    setGatewayLanguagePreference: Invoke<'recording:set-gateway-language-preference'>
    setCaptureGain: Invoke<'recording:set-capture-gain'>
    /** The second names a session that the backend has lost, and whose place the first takes. */
    noteLocalSessionId(sessionId: string | null, lostSessionId?: string): Promise<InvokeAnswer<'recording:note-session-id'>>
    stopExpiredSession(sessionId: string): Promise<InvokeAnswer<'recording:stop-expired-session'>>
    notifyTranscriptPersisted: Invoke<'recording:transcript-persisted'>
    /**
     * The channel sends an empty object with this message and the next one; the signal type hides
     * it, as it tells nothing.
     */
    onPermissionsGranted: SubscribeToSignal
    onPermissionsMissing: SubscribeToSignal
    onRecordingStarted: Subscribe<'recording:started'>
    /**
     * Comes before `onRecordingEnded`. Transcript events can still arrive after it, so keep
     * listening for them until the end.
     */
    onRecordingEnding: Subscribe<'recording:ending'>
    onRecordingEnded: Subscribe<'recording:ended'>
    onInterruption: Subscribe<'recording:interruption'>
    onResume: Subscribe<'recording:resume'>
    onUnwanted: Subscribe<'recording:unwanted'>
    onRecordingQuietChanged: Subscribe<'recording:quiet-changed'>
    onAudioLevel: Subscribe<'recording:audio-level'>
    onRealtimeTranscript: Subscribe<'recording:realtime-transcript'>
    onError: Subscribe<'recording:error'>
    onSpeakerUnavailable: Subscribe<'recording:speaker-unavailable'>
    onAutoStopped: Subscribe<'recording:auto-stopped'>
    onRecordingReconnecting: Subscribe<'recording:reconnecting'>
    onRecordingReconnected: Subscribe<'recording:reconnected'>
    onNubOpenMeeting: Subscribe<'recording-nub:open-active-meeting'>
    /**
     * The same channel name is also a message that the nub's page sends. This side only listens.
     */
    onNubCreateNote: SubscribeToSignal
    updateNubVideoState: Send<'recording-nub:update-video-state'>
    onNubSourcePickerEvent: Subscribe<'recording-nub:source-picker-event'>
  }

  notification: {
    onReceived: Subscribe<'notification:received'>
    onClicked: Subscribe<'notification:clicked'>
    scheduleMeetingClosed: Invoke<'notification:schedule-meeting-closed'>
  }

  settings: {
    onOpen: SubscribeToSignal
    getPermissionsStatus: Invoke<'settings:get-permissions-status'>
    requestMicrophonePermission: Invoke<'permissions:request-microphone'>
    requestScreenRecordingPermission: Invoke<'permissions:request-screen-recording'>
    /**
     * Resolves without a status, unlike the two requests above, which answer with the new
     * PermissionsStatus.
     */
    requestScreenCapturePermission: Invoke<'permissions:request-screen-capture'>
    getLaunchAtLogin: Invoke<'settings:get-launch-at-login'>
    setLaunchAtLogin: Invoke<'settings:set-launch-at-login'>
    getSpeakerIdentificationStatus: Invoke<'speaker-identification:get-status'>
    requestAccessibilityPermission: Invoke<'speaker-identification:request-accessibility'>
    dismissSpeakerNamesPrompt: Invoke<'speaker-identification:dismiss-accessibility-prompt'>
    onSpeakerNamesPrompt: Subscribe<'speaker-identification:accessibility-prompt'>
    onSpeakerNamesPromptHide: SubscribeToSignal
    /**
     * Carries no status, so a listener has to call `getSpeakerIdentificationStatus` to learn the
     * new one.
     */
    onSpeakerIdentificationStatusChanged: SubscribeToSignal
    dismissSpeakerNamesExtensionSuggestion: Invoke<'speaker-identification:dismiss-extension-suggestion'>
    installSpeakerNamesExtension: Invoke<'speaker-identification:install-extension'>
  }

  /**
   * `start` opens a capture, and the calls that follow name it by session id: video goes over in
   * chunks with its timestamps, and `stop` closes it. These steps answer nothing on success and
   * reject on failure, so a lost chunk is noticed only if its promise is handled.
   */
  meetingMediaPoc: {
    isAvailable: Invoke<'meeting-media:is-available'>
    setFeatureEnabled: Invoke<'meeting-media:set-feature-enabled'>
    listWindows: Invoke<'meeting-media:list-windows'>
    chooseOutputDirectory: Invoke<'meeting-media:choose-output-directory'>
    start: Invoke<'meeting-media:start'>
    markVideoStarted: Invoke<'meeting-media:mark-video-started'>
    appendChunk: Invoke<'meeting-media:append-chunk'>
    appendVideoTimestamp: Invoke<'meeting-media:append-video-timestamp'>
    /**
     * Resolves to null for a session other than the one being captured: stopping "a" while "b" is
     * captured gives null, so check before using the result. To pass only `endedAt`, fill the two
     * places before it with undefined.
     */
    stop: Invoke<'meeting-media:stop'>
    /**
     * Null means there is nothing to resume. Otherwise the session continues through
     * `resumeCapture`, which also needs the id of a source to capture.
     */
    getResumableCapture: Invoke<'meeting-media:get-resumable-capture'>
    resumeCapture: Invoke<'meeting-media:resume-capture'>
    exportPlayback: Invoke<'meeting-media:export-playback'>
    getLatestRecording: Invoke<'meeting-media:get-latest-recording'>
    listRecordings: Invoke<'meeting-media:list-recordings'>
    listMeetingIdsWithVideo: Invoke<'meeting-media:list-meetings-with-video'>
    getStorageUsage: Invoke<'meeting-media:get-storage-usage'>
    /**
     * Takes session ids, while `deleteRecordingsOfMeeting` takes one meeting id. Both are plain
     * strings, so the type check does not catch a mix-up inside the list.
     */
    deleteRecordings: Invoke<'meeting-media:delete-recordings'>
    deleteRecordingsOfMeeting: Invoke<'meeting-media:delete-of-meeting'>
    revealOutput: Invoke<'meeting-media:reveal-output'>
    onEvent: Subscribe<'meeting-media:event'>
  }

  meetingVideoUpload: {
    isAvailable: Invoke<'meeting-video-upload:is-available'>
    getState: Invoke<'meeting-video-upload:get-state'>
    start: Invoke<'meeting-video-upload:start'>
    pause: Invoke<'meeting-video-upload:pause'>
    /**
     * One subscription hears the uploads of all sessions, so compare the event's `sessionId`
     * before using its state.
     */
    onEvent: Subscribe<'meeting-video-upload:event'>
  }

  imessage: {
    getPhotonReadiness: Invoke<'imessage:get-photon-readiness'>
    connect: Invoke<'imessage:connect'>
    disconnect: Invoke<'imessage:disconnect'>
    verifyDevice: Invoke<'imessage:verify-device'>
    startSync: Invoke<'imessage:start-sync'>
    getConnectionStatus: Invoke<'imessage:get-connection-status'>
    revealAppForFullDiskAccess: Invoke<'imessage:reveal-app-for-full-disk-access'>
    restartApp: Invoke<'imessage:restart-app'>
    listEligibleConversations: Invoke<'imessage:list-eligible-conversations'>
    getHistoryImportCapability: Invoke<'imessage:get-history-import-capability'>
    /**
     * Takes the bare list, which the channel expects inside an EligibilityRequest.
     */
    evaluateEligibility(conversations: ConversationToEvaluate[]): Promise<InvokeAnswer<'imessage:evaluate-eligibility'>>
    getSyncPolicy: Invoke<'imessage:get-sync-policy'>
    /**
     * This and the other policy edits below answer with the whole policy, which should replace the
     * one the page holds. All but `dismissChat` also name the revision the page expects.
     */
    setAutoSync: Invoke<'imessage:set-auto-sync'>
    enableChat: Invoke<'imessage:enable-chat'>
    disableChat: Invoke<'imessage:disable-chat'>
    dismissChat: Invoke<'imessage:dismiss-chat'>
    addContactExclusion: Invoke<'imessage:add-contact-exclusion'>
    removeContactExclusion: Invoke<'imessage:remove-contact-exclusion'>
    addListExclusion: Invoke<'imessage:add-list-exclusion'>
    removeListExclusion: Invoke<'imessage:remove-list-exclusion'>
    /**
     * The promise stays open until the import has ended and also resolves when the import went
     * badly. Follow it with `onHistoryImportProgress` and read the outcome from the state.
     */
    startHistoryImport: Invoke<'imessage:start-history-import'>
    queueHistoryImport: Invoke<'imessage:queue-history-import'>
    cancelHistoryImport: Invoke<'imessage:cancel-history-import'>
    getHistoryImportState: Invoke<'imessage:get-history-import-state'>
    onHistoryImportProgress: Subscribe<'imessage:history-import-progress'>
    /**
     * A null id may concern any contact, so a listener that only compares ids would miss it.
     */
    onContactMessagesChanged: Subscribe<'imessage:contact-messages-changed'>
    getContactMessages: Invoke<'imessage:get-contact-messages'>
    listHistoryImports: Invoke<'imessage:list-history-imports'>
    listPendingPrompts: Invoke<'imessage:list-pending-prompts'>
    answerPrompt: Invoke<'imessage:answer-prompt'>
    /**
     * Brings the list of prompts, whereas `onPromptAlert` brings a single one.
     */
    onPendingPromptsChanged: Subscribe<'imessage:pending-prompts-changed'>
    onPromptAlert: Subscribe<'imessage:prompt-alert'>
  }

  menuBar: {
    update: Send<'menu-bar:update'>
    onStartTranscription: SubscribeToSignal
    onOpenEvent: Subscribe<'menu-bar:open-event'>
  }

  preferences: {
    getNotificationPreferences: Invoke<'preferences:get-notifications'>
    /**
     * Fields may be left out of the argument, but the answer holds the full preferences.
     */
    setNotificationPreferences: Invoke<'preferences:set-notifications'>
    getAppearancePreferences: Invoke<'preferences:get-appearance'>
    setAppearancePreferences: Invoke<'preferences:set-appearance'>
    setSyncEnabled: Invoke<'preferences:set-sync-enabled'>
    onNotificationPreferencesChanged: Subscribe<'preferences:notifications-changed'>
  }

  chat: {
    notifyCompletion: Invoke<'chat:notify-completion'>
    onFocusAndOpenPanel: Subscribe<'chat:focus-and-open-panel'>
  }

  update: {
    /**
     * Resolves without a result; what the check found comes through the subscriptions below or
     * `getStatus`.
     */
    checkForUpdates: Invoke<'update:check'>
    install: Invoke<'update:install'>
    getStatus: Invoke<'update:get-status'>
    getAvailableVersion: Invoke<'update:get-available-version'>
    getChannel: Invoke<'update:get-channel'>
    onChecking: SubscribeToSignal
    onAvailable: Subscribe<'update:available'>
    onNotAvailable: SubscribeToSignal
    onDownloadProgress: Subscribe<'update:download-progress'>
    onDownloaded: Subscribe<'update:downloaded'>
    onError: Subscribe<'update:error'>
  }

  /** Says that the page hears recording events, which are held for it until then. */
  signalReady: Send<'renderer:ready'>
  /**
   * Sent by the page because it learns of a returning network before the main process does.
   */
  reportOnline: Send<'network:online'>
  /** Says that the page has drawn for the first time. */
  reportAppReady: Send<'startup:renderer-app-ready'>

  /**
   * `isFullscreen` gives the starting value and the subscription the changes. Subscribe first, or
   * a change between the two goes unseen.
   */
  window: {
    isFullscreen: Invoke<'window:is-fullscreen'>
    onFullscreenChange: Subscribe<'window:fullscreen-changed'>
  }
}

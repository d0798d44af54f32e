/*
 * Turns what the main window's page calls into messages on named channels. Requests go through
 * invoke, whose promise is handed back untouched, so answers and failures reach the caller
 * directly; reports that need no answer go through send; and on registers a callback and gives
 * back what ends the subscription. Nothing is stored, queued or repeated here, so any order
 * between calls is up to the page. The channel names come from the shared list, and the test
 * beside this holds the two together: a new channel needs a member here or an entry among the
 * test's exceptions.
 */
import type { BridgeShell } from '#shared/channels/bridge-shell.ts'
import type { DesktopBridge } from '#shared/channels/desktop-bridge.ts'
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'

/** The name under which the main window's page finds its bridge. */
export const exposedAs = 'desktopBridge'

/**
 * The bridge of the main window. It decides nothing: each member stands for one channel. Every member names its arguments,
 * so that a function handed on as a click handler does not pass the click along.
 */
export default function createDesktopBridge({ hostPlatform, invoke, send, on }: BridgeShell): DesktopBridge {
  // Groups are one level deep, and the test opens them just that far. The members are arrow
  // functions without this, so the page can take one out of its group and hand it on. The platform
  // is a plain value, fixed when the bridge is made, and needs no call.
  return {
    platform: hostPlatform,

    auth: {
      login: () => invoke(IPC_CHANNELS.AUTH_LOGIN),
      logout: () => invoke(IPC_CHANNELS.AUTH_LOGOUT),
      getToken: () => invoke(IPC_CHANNELS.AUTH_GET_TOKEN),
      getSession: () => invoke(IPC_CHANNELS.AUTH_GET_SESSION),
      isAuthenticated: () => invoke(IPC_CHANNELS.AUTH_IS_AUTHENTICATED),
      // The callback goes to the shell as it is and so gets the message's payload. Where a message
      // is a bare signal, the members below wrap the callback instead.
      onAuthSuccess: (callback) => on(IPC_CHANNELS.AUTH_SUCCESS, callback),
      onSessionExpired: (callback) => on(IPC_CHANNELS.AUTH_SESSION_EXPIRED, callback),
      onAuthError: (callback) => on(IPC_CHANNELS.AUTH_ERROR, callback)
    },

    openExternal: (url) => invoke(IPC_CHANNELS.SHELL_OPEN_EXTERNAL, url),
    openInBrowser: (url) => invoke(IPC_CHANNELS.SHELL_OPEN_IN_BROWSER, url),
    apiFetch: (options) => invoke(IPC_CHANNELS.API_FETCH, options),

    noteDraft: {
      load: (key) => invoke(IPC_CHANNELS.NOTE_DRAFT_LOAD, key),
      listUnsent: () => invoke(IPC_CHANNELS.NOTE_DRAFT_LIST_UNSENT),
      // The record travels without a key beside it, so whatever tells one draft from another has
      // to be in the record itself. Loading and deleting name the draft by key.
      save: (record) => invoke(IPC_CHANNELS.NOTE_DRAFT_SAVE, record),
      delete: (key) => invoke(IPC_CHANNELS.NOTE_DRAFT_DELETE, key)
    },

    recording: {
      // The page passes five values in order, but the channel carries one object with named
      // fields. Swapping two parameters here would silently put values under the wrong names. A
      // value left out travels as an undefined field.
      startRecording: (meetingId, mode, keyterms, meetingTitle, sessionId) =>
        invoke(IPC_CHANNELS.RECORDING_START, { meetingId, mode, keyterms, meetingTitle, sessionId }),
      hearAhead: (recording) => invoke(IPC_CHANNELS.RECORDING_HEAR_AHEAD, recording),
      meetingMade: (note) => invoke(IPC_CHANNELS.RECORDING_MEETING_MADE, note),
      // Sends the bare id, where stopRecording sends an object. The shape belongs to the channel,
      // so a change to either has to be made on the receiving side too.
      discard: (meetingId) => invoke(IPC_CHANNELS.RECORDING_DISCARD, meetingId),
      startLater: (start) => invoke(IPC_CHANNELS.RECORDING_START_LATER, start),
      // The time is taken in the page at the moment of the call, so a delay on the way to the main
      // process does not move it. Stopping 'm1' sends { meetingId: 'm1', pressedAt: the
      // milliseconds then }.
      stopRecording: (meetingId) => invoke(IPC_CHANNELS.RECORDING_STOP, { meetingId, pressedAt: Date.now() }),
      getState: () => invoke(IPC_CHANNELS.RECORDING_GET_STATE),
      getDiagnostics: () => invoke(IPC_CHANNELS.RECORDING_GET_DIAGNOSTICS),
      // This setting and those after it, down to the capture gain, each have their own channel and
      // send one value, so changing one does not mean sending the others again.
      setEchoCancellationEnabled: (enabled) => invoke(IPC_CHANNELS.RECORDING_SET_ECHO_CANCELLATION_ENABLED, enabled),
      setEchoCancellationSameDeviceBypass: (enabled) => invoke(IPC_CHANNELS.RECORDING_SET_ECHO_CANCELLATION_SAME_DEVICE_BYPASS, enabled),
      setEchoCancellationStockConfig: (enabled) => invoke(IPC_CHANNELS.RECORDING_SET_ECHO_CANCELLATION_STOCK_CONFIG, enabled),
      setSpeakerIdentificationConfig: (config) => invoke(IPC_CHANNELS.RECORDING_SET_SPEAKER_IDENTIFICATION_CONFIG, config),
      setTranscriptionPath: (path) => invoke(IPC_CHANNELS.RECORDING_SET_TRANSCRIPTION_PATH, path),
      setGatewayLanguagePreference: (preference) => invoke(IPC_CHANNELS.RECORDING_SET_GATEWAY_LANGUAGE_PREFERENCE, preference),
      setCaptureGain: (gain) => invoke(IPC_CHANNELS.RECORDING_SET_CAPTURE_GAIN, gain),
      // Two ids of the same kind are easily mixed up, so they travel under names: ('s2', 's1') is
      // sent as { sessionId: 's2', lostSessionId: 's1' }.
      noteLocalSessionId: (sessionId, lostSessionId) => invoke(IPC_CHANNELS.RECORDING_NOTE_SESSION_ID, { sessionId, lostSessionId }),
      // Names a session, not a meeting, and sends no time of pressing, unlike stopRecording.
      stopExpiredSession: (sessionId) => invoke(IPC_CHANNELS.RECORDING_STOP_EXPIRED_SESSION, { sessionId }),
      // A notice, yet sent with invoke: the caller gets a promise and can wait for it or see it
      // fail.
      notifyTranscriptPersisted: (payload) => invoke(IPC_CHANNELS.RECORDING_TRANSCRIPT_PERSISTED, payload),
      // The wrapper drops whatever came with the message. Without it, a callback with an optional
      // parameter would take the payload for its argument; the test posts an empty object to make
      // sure of that.
      onPermissionsGranted: (callback) => on(IPC_CHANNELS.RECORDING_PERMISSIONS_GRANTED, () => callback()),
      onPermissionsMissing: (callback) => on(IPC_CHANNELS.RECORDING_PERMISSIONS_MISSING, () => callback()),
      // Each call adds a subscription of its own; none is replaced or merged here. A caller that
      // subscribes again without ending the earlier one asks to hear the same message twice.
      onRecordingStarted: (callback) => on(IPC_CHANNELS.RECORDING_STARTED, callback),
      onRecordingEnding: (callback) => on(IPC_CHANNELS.RECORDING_ENDING, callback),
      // The payload is handed on whole. In the test its windowId is 'w1' in one message and null
      // in another, so a callback has to cope with both.
      onRecordingEnded: (callback) => on(IPC_CHANNELS.RECORDING_ENDED, callback),
      onInterruption: (callback) => on(IPC_CHANNELS.RECORDING_INTERRUPTION, callback),
      onResume: (callback) => on(IPC_CHANNELS.RECORDING_RESUME, callback),
      onUnwanted: (callback) => on(IPC_CHANNELS.RECORDING_UNWANTED, callback),
      onRecordingQuietChanged: (callback) => on(IPC_CHANNELS.RECORDING_QUIET_CHANGED, callback),
      onAudioLevel: (callback) => on(IPC_CHANNELS.RECORDING_AUDIO_LEVEL, callback),
      onRealtimeTranscript: (callback) => on(IPC_CHANNELS.RECORDING_REALTIME_TRANSCRIPT, callback),
      onError: (callback) => on(IPC_CHANNELS.RECORDING_ERROR, callback),
      onSpeakerUnavailable: (callback) => on(IPC_CHANNELS.RECORDING_SPEAKER_UNAVAILABLE, callback),
      onAutoStopped: (callback) => on(IPC_CHANNELS.RECORDING_AUTO_STOPPED, callback),
      onRecordingReconnecting: (callback) => on(IPC_CHANNELS.RECORDING_RECONNECTING, callback),
      onRecordingReconnected: (callback) => on(IPC_CHANNELS.RECORDING_RECONNECTED, callback),
      // Passes the payload on, while onNubCreateNote below is a bare signal. Both listen on
      // channels with the nub's prefix, which the test therefore names as exceptions.
      onNubOpenMeeting: (callback) => on(IPC_CHANNELS.RECORDING_NUB_OPEN_ACTIVE_MEETING, callback),
      onNubCreateNote: (callback) => on(IPC_CHANNELS.RECORDING_NUB_CREATE_NOTE, () => callback()),
      // The one member of this group that uses send: the page reports its state and cannot tell
      // from the call whether it arrived.
      updateNubVideoState: (state) => send(IPC_CHANNELS.RECORDING_NUB_UPDATE_VIDEO_STATE, state),
      onNubSourcePickerEvent: (callback) => on(IPC_CHANNELS.RECORDING_NUB_SOURCE_PICKER_EVENT, callback)
    },

    notification: {
      onReceived: (callback) => on(IPC_CHANNELS.NOTIFICATION_RECEIVED, callback),
      onClicked: (callback) => on(IPC_CHANNELS.NOTIFICATION_CLICKED, callback),
      // Uses invoke, unlike the two subscriptions above, so the page can wait for the answer to
      // its request.
      scheduleMeetingClosed: (payload) => invoke(IPC_CHANNELS.NOTIFICATION_SCHEDULE_MEETING_CLOSED, payload)
    },

    settings: {
      // A bare signal: the page learns that the settings are to open, but gets nothing that says
      // which part of them.
      onOpen: (callback) => on(IPC_CHANNELS.SETTINGS_OPEN, () => callback()),
      getPermissionsStatus: () => invoke(IPC_CHANNELS.SETTINGS_GET_PERMISSIONS_STATUS),
      // Members are grouped by where the page uses them, not by channel prefix: this group draws
      // on the settings, permissions and speaker channels. Look for a channel by its constant, not
      // by its group.
      requestMicrophonePermission: () => invoke(IPC_CHANNELS.PERMISSIONS_REQUEST_MICROPHONE),
      requestScreenRecordingPermission: () => invoke(IPC_CHANNELS.PERMISSIONS_REQUEST_SCREEN_RECORDING),
      requestScreenCapturePermission: () => invoke(IPC_CHANNELS.PERMISSIONS_REQUEST_SCREEN_CAPTURE),
      getLaunchAtLogin: () => invoke(IPC_CHANNELS.SETTINGS_GET_LAUNCH_AT_LOGIN),
      setLaunchAtLogin: (enabled) => invoke(IPC_CHANNELS.SETTINGS_SET_LAUNCH_AT_LOGIN, enabled),
      getSpeakerIdentificationStatus: () => invoke(IPC_CHANNELS.SPEAKER_ID_GET_STATUS),
      requestAccessibilityPermission: () => invoke(IPC_CHANNELS.SPEAKER_ID_REQUEST_ACCESSIBILITY),
      dismissSpeakerNamesPrompt: () => invoke(IPC_CHANNELS.SPEAKER_ID_DISMISS_ACCESSIBILITY_PROMPT),
      // Showing the prompt brings a payload, hiding it does not, hence the wrapper on the next
      // member alone.
      onSpeakerNamesPrompt: (callback) => on(IPC_CHANNELS.SPEAKER_ID_ACCESSIBILITY_PROMPT, callback),
      onSpeakerNamesPromptHide: (callback) => on(IPC_CHANNELS.SPEAKER_ID_ACCESSIBILITY_PROMPT_HIDE, () => callback()),
      // Says that the status changed but not to what; a listener has to call
      // getSpeakerIdentificationStatus for the new one.
      onSpeakerIdentificationStatusChanged: (callback) => on(IPC_CHANNELS.SPEAKER_ID_STATUS_CHANGED, () => callback()),
      dismissSpeakerNamesExtensionSuggestion: (meetingId) => invoke(IPC_CHANNELS.SPEAKER_ID_DISMISS_EXTENSION_SUGGESTION, meetingId),
      installSpeakerNamesExtension: () => invoke(IPC_CHANNELS.SPEAKER_ID_INSTALL_EXTENSION)
    },

    meetingMediaPoc: {
      isAvailable: () => invoke(IPC_CHANNELS.MEETING_MEDIA_IS_AVAILABLE),
      setFeatureEnabled: (enabled) => invoke(IPC_CHANNELS.MEETING_MEDIA_SET_FEATURE_ENABLED, enabled),
      listWindows: () => invoke(IPC_CHANNELS.MEETING_MEDIA_LIST_WINDOWS),
      chooseOutputDirectory: () => invoke(IPC_CHANNELS.MEETING_MEDIA_CHOOSE_OUTPUT_DIRECTORY),
      start: (options) => invoke(IPC_CHANNELS.MEETING_MEDIA_START, options),
      // In this group, values go over one after the other and not as fields of an object. The
      // receiving side reads them by position, so a parameter added or moved here must be added or
      // moved there as well.
      markVideoStarted: (sessionId, diagnostics, startedAt) =>
        invoke(IPC_CHANNELS.MEETING_MEDIA_MARK_VIDEO_STARTED, sessionId, diagnostics, startedAt),
      // Chunks are not queued here. The promise is what a caller has to wait for if one chunk must
      // be dealt with before the next is sent.
      appendChunk: (sessionId, chunk) => invoke(IPC_CHANNELS.MEETING_MEDIA_APPEND_CHUNK, sessionId, chunk),
      appendVideoTimestamp: (sessionId, entry) => invoke(IPC_CHANNELS.MEETING_MEDIA_APPEND_VIDEO_TIMESTAMP, sessionId, entry),
      // Reason, diagnostic and end time keep their places: one left out in the middle has to be
      // passed as undefined, or the next would be read in its stead.
      stop: (sessionId, reason, diagnostic, endedAt) => invoke(IPC_CHANNELS.MEETING_MEDIA_STOP, sessionId, reason, diagnostic, endedAt),
      getResumableCapture: () => invoke(IPC_CHANNELS.MEETING_MEDIA_GET_RESUMABLE_CAPTURE),
      // Takes a source as well as a session, so the page has to supply both to go on with a
      // capture.
      resumeCapture: (sessionId, sourceId) => invoke(IPC_CHANNELS.MEETING_MEDIA_RESUME_CAPTURE, sessionId, sourceId),
      exportPlayback: (sessionId) => invoke(IPC_CHANNELS.MEETING_MEDIA_EXPORT_PLAYBACK, sessionId),
      getLatestRecording: (meetingId) => invoke(IPC_CHANNELS.MEETING_MEDIA_GET_LATEST_RECORDING, meetingId),
      listRecordings: (meetingId) => invoke(IPC_CHANNELS.MEETING_MEDIA_LIST_RECORDINGS, meetingId),
      listMeetingIdsWithVideo: () => invoke(IPC_CHANNELS.MEETING_MEDIA_LIST_MEETINGS_WITH_VIDEO),
      getStorageUsage: () => invoke(IPC_CHANNELS.MEETING_MEDIA_GET_STORAGE_USAGE),
      // Takes several session ids in one request, while the next member takes one meeting's id. To
      // see the storage after a deletion, wait for its promise before asking for the usage, as
      // nothing here keeps the two in order.
      deleteRecordings: (sessionIds) => invoke(IPC_CHANNELS.MEETING_MEDIA_DELETE_RECORDINGS, sessionIds),
      deleteRecordingsOfMeeting: (meetingId) => invoke(IPC_CHANNELS.MEETING_MEDIA_DELETE_OF_MEETING, meetingId),
      revealOutput: (sessionId) => invoke(IPC_CHANNELS.MEETING_MEDIA_REVEAL_OUTPUT, sessionId),
      // No session can be named when subscribing, so the callback hears whatever is posted on this
      // channel and has to pick out what concerns it.
      onEvent: (callback) => on(IPC_CHANNELS.MEETING_MEDIA_EVENT, callback)
    },

    meetingVideoUpload: {
      isAvailable: () => invoke(IPC_CHANNELS.MEETING_VIDEO_UPLOAD_IS_AVAILABLE),
      // Uploads are asked about by session id, not by meeting id. Their start and onEvent share
      // names with the group above but use channels of their own.
      getState: (sessionId) => invoke(IPC_CHANNELS.MEETING_VIDEO_UPLOAD_GET_STATE, sessionId),
      start: (sessionId) => invoke(IPC_CHANNELS.MEETING_VIDEO_UPLOAD_START, sessionId),
      pause: (sessionId) => invoke(IPC_CHANNELS.MEETING_VIDEO_UPLOAD_PAUSE, sessionId),
      onEvent: (callback) => on(IPC_CHANNELS.MEETING_VIDEO_UPLOAD_EVENT, callback)
    },

    imessage: {
      getPhotonReadiness: () => invoke(IPC_CHANNELS.IMESSAGE_GET_PHOTON_READINESS),
      connect: () => invoke(IPC_CHANNELS.IMESSAGE_CONNECT),
      disconnect: () => invoke(IPC_CHANNELS.IMESSAGE_DISCONNECT),
      verifyDevice: () => invoke(IPC_CHANNELS.IMESSAGE_VERIFY_DEVICE),
      startSync: () => invoke(IPC_CHANNELS.IMESSAGE_START_SYNC),
      getConnectionStatus: () => invoke(IPC_CHANNELS.IMESSAGE_GET_CONNECTION_STATUS),
      revealAppForFullDiskAccess: () => invoke(IPC_CHANNELS.IMESSAGE_REVEAL_APP_FOR_FULL_DISK_ACCESS),
      restartApp: () => invoke(IPC_CHANNELS.IMESSAGE_RESTART_APP),
      listEligibleConversations: (request) => invoke(IPC_CHANNELS.IMESSAGE_LIST_ELIGIBLE_CONVERSATIONS, request),
      getHistoryImportCapability: () => invoke(IPC_CHANNELS.IMESSAGE_GET_HISTORY_IMPORT_CAPABILITY),
      // Wraps the list in an object, unlike listEligibleConversations, which passes its request as
      // it stands. An empty list is still sent, as { conversations: [] }.
      evaluateEligibility: (conversations) => invoke(IPC_CHANNELS.IMESSAGE_EVALUATE_ELIGIBILITY, { conversations }),
      getSyncPolicy: (connectionId) => invoke(IPC_CHANNELS.IMESSAGE_GET_SYNC_POLICY, connectionId),
      // The revision the caller expects goes along with this change and with those to chats and
      // exclusions below. It is neither fetched nor raised here, so the page has to keep the
      // current one itself. dismissChat is sent without it.
      setAutoSync: (connectionId, expectedRevision, autoSyncEnabled) =>
        invoke(IPC_CHANNELS.IMESSAGE_SET_AUTO_SYNC, connectionId, expectedRevision, autoSyncEnabled),
      enableChat: (connectionId, expectedRevision, handle, historyMode) =>
        invoke(IPC_CHANNELS.IMESSAGE_ENABLE_CHAT, connectionId, expectedRevision, handle, historyMode),
      disableChat: (connectionId, expectedRevision, handle) =>
        invoke(IPC_CHANNELS.IMESSAGE_DISABLE_CHAT, connectionId, expectedRevision, handle),
      dismissChat: (connectionId, handle) => invoke(IPC_CHANNELS.IMESSAGE_DISMISS_CHAT, connectionId, handle),
      // Contacts and lists have separate channels for adding and removing. The subject's id is
      // sent without its kind, so choosing the member is what says whether a contact or a list is
      // meant.
      addContactExclusion: (connectionId, expectedRevision, subjectId) =>
        invoke(IPC_CHANNELS.IMESSAGE_ADD_CONTACT_EXCLUSION, connectionId, expectedRevision, subjectId),
      removeContactExclusion: (connectionId, expectedRevision, subjectId) =>
        invoke(IPC_CHANNELS.IMESSAGE_REMOVE_CONTACT_EXCLUSION, connectionId, expectedRevision, subjectId),
      addListExclusion: (connectionId, expectedRevision, subjectId) =>
        invoke(IPC_CHANNELS.IMESSAGE_ADD_LIST_EXCLUSION, connectionId, expectedRevision, subjectId),
      removeListExclusion: (connectionId, expectedRevision, subjectId) =>
        invoke(IPC_CHANNELS.IMESSAGE_REMOVE_LIST_EXCLUSION, connectionId, expectedRevision, subjectId),
      startHistoryImport: (request) => invoke(IPC_CHANNELS.IMESSAGE_START_HISTORY_IMPORT, request),
      queueHistoryImport: (request) => invoke(IPC_CHANNELS.IMESSAGE_QUEUE_HISTORY_IMPORT, request),
      // Names no import, so the page cannot use it to pick one out of several.
      cancelHistoryImport: () => invoke(IPC_CHANNELS.IMESSAGE_CANCEL_HISTORY_IMPORT),
      getHistoryImportState: () => invoke(IPC_CHANNELS.IMESSAGE_GET_HISTORY_IMPORT_STATE),
      onHistoryImportProgress: (callback) => on(IPC_CHANNELS.IMESSAGE_HISTORY_IMPORT_PROGRESS, callback),
      onContactMessagesChanged: (callback) => on(IPC_CHANNELS.IMESSAGE_CONTACT_MESSAGES_CHANGED, callback),
      // The cursor is not remembered between calls: the page passes it each time, and leaving it
      // out sends undefined.
      getContactMessages: (contactId, cursor) => invoke(IPC_CHANNELS.IMESSAGE_GET_CONTACT_MESSAGES, contactId, cursor),
      listHistoryImports: () => invoke(IPC_CHANNELS.IMESSAGE_LIST_HISTORY_IMPORTS),
      listPendingPrompts: () => invoke(IPC_CHANNELS.IMESSAGE_LIST_PENDING_PROMPTS),
      answerPrompt: (request) => invoke(IPC_CHANNELS.IMESSAGE_ANSWER_PROMPT, request),
      onPendingPromptsChanged: (callback) => on(IPC_CHANNELS.IMESSAGE_PENDING_PROMPTS_CHANGED, callback),
      onPromptAlert: (callback) => on(IPC_CHANNELS.IMESSAGE_PROMPT_ALERT, callback)
    },

    menuBar: {
      // Sends a whole snapshot and gets no answer, so a failure on the other side does not come
      // back to the page through this call.
      update: (snapshot) => send(IPC_CHANNELS.MENU_BAR_UPDATE, snapshot),
      onStartTranscription: (callback) => on(IPC_CHANNELS.MENU_BAR_START_TRANSCRIPTION, () => callback()),
      onOpenEvent: (callback) => on(IPC_CHANNELS.MENU_BAR_OPEN_EVENT, callback)
    },

    preferences: {
      getNotificationPreferences: () => invoke(IPC_CHANNELS.PREFERENCES_GET_NOTIFICATIONS),
      setNotificationPreferences: (prefs) => invoke(IPC_CHANNELS.PREFERENCES_SET_NOTIFICATIONS, prefs),
      getAppearancePreferences: () => invoke(IPC_CHANNELS.PREFERENCES_GET_APPEARANCE),
      setAppearancePreferences: (prefs) => invoke(IPC_CHANNELS.PREFERENCES_SET_APPEARANCE, prefs),
      // This group has no member that reads the value back or announces a change to it; of the
      // preferences here, the notification ones alone have a subscription.
      setSyncEnabled: (enabled) => invoke(IPC_CHANNELS.PREFERENCES_SET_SYNC_ENABLED, enabled),
      onNotificationPreferencesChanged: (callback) => on(IPC_CHANNELS.PREFERENCES_NOTIFICATIONS_CHANGED, callback)
    },

    chat: {
      notifyCompletion: (payload) => invoke(IPC_CHANNELS.CHAT_NOTIFY_COMPLETION, payload),
      onFocusAndOpenPanel: (callback) => on(IPC_CHANNELS.CHAT_FOCUS_AND_OPEN_PANEL, callback)
    },

    update: {
      checkForUpdates: () => invoke(IPC_CHANNELS.UPDATE_CHECK),
      install: () => invoke(IPC_CHANNELS.UPDATE_INSTALL),
      // Messages posted before the page subscribes are not repeated here, so a page that starts
      // late has to ask for the status instead of waiting for an event.
      getStatus: () => invoke(IPC_CHANNELS.UPDATE_GET_STATUS),
      getAvailableVersion: () => invoke(IPC_CHANNELS.UPDATE_GET_AVAILABLE_VERSION),
      getChannel: () => invoke(IPC_CHANNELS.UPDATE_GET_CHANNEL),
      // This and onNotAvailable are bare signals. The other update subscriptions pass on what came
      // with the message.
      onChecking: (callback) => on(IPC_CHANNELS.UPDATE_CHECKING, () => callback()),
      onAvailable: (callback) => on(IPC_CHANNELS.UPDATE_AVAILABLE, callback),
      onNotAvailable: (callback) => on(IPC_CHANNELS.UPDATE_NOT_AVAILABLE, () => callback()),
      onDownloadProgress: (callback) => on(IPC_CHANNELS.UPDATE_DOWNLOAD_PROGRESS, callback),
      onDownloaded: (callback) => on(IPC_CHANNELS.UPDATE_DOWNLOADED, callback),
      onError: (callback) => on(IPC_CHANNELS.UPDATE_ERROR, callback)
    },

    // The three reports here use send: the page does not wait for them and gets nothing back.
    signalReady: () => send(IPC_CHANNELS.RENDERER_READY),
    reportOnline: () => send(IPC_CHANNELS.NETWORK_ONLINE),
    reportAppReady: () => send(IPC_CHANNELS.STARTUP_RENDERER_APP_READY),

    window: {
      // Answers for the present moment; later changes come through the subscription below, so a
      // page that follows the state needs both.
      isFullscreen: () => invoke(IPC_CHANNELS.WINDOW_IS_FULLSCREEN),
      onFullscreenChange: (callback) => on(IPC_CHANNELS.WINDOW_FULLSCREEN_CHANGED, callback)
    }
  }
}

import type { GatewayLanguagePreference, TranscriptionPath, TranscriptPersisted } from '#packages/transcription-protocol/index.ts'
import type { LocalNoteDraftKey, LocalNoteDraftRecord } from '../notes/local-note-draft-record.ts'
import type { MeetingMediaVideoDiagnostics, RecorderDiagnostic } from '../media/capture-diagnostics.ts'
import type { MeetingMediaSource } from '../media/capture-source.ts'
import type {
  CaptureResult,
  CaptureStartOptions,
  CaptureStartResult,
  MeetingMediaEvent,
  MeetingMediaStopReason,
  ResumableCapture,
  VideoTimestamp
} from '../media/capture.ts'
import type { DeletedRecordings, MeetingMediaPlayback, MeetingMediaStorageUsage, RecordingIndexEntry } from '../media/meeting-recording.ts'
import type { MeetingVideoUploadState } from '../media/meeting-video-upload.ts'
import type { PermissionsStatus } from '../permissions/permissions-status.ts'
import type { AppearancePreferences } from '../preferences/appearance-preferences.ts'
import type { LaunchAtLoginState } from '../preferences/launch-at-login.ts'
import type { NotificationPreferences } from '../preferences/notification-preferences.ts'
import type { RecordingDiagnosticsSnapshot } from '../recording/recording-diagnostics.ts'
import type {
  AudioLevels,
  FailedRecordingStart,
  PressedRecording,
  RecordingAutoStoppedEvent,
  RecordingEndingEvent,
  RecordingErrorEvent,
  RecordingInterruption,
  RecordingNeed,
  RecordingReference,
  RecordingResumption,
  RecordingStartedEvent,
  RecordingTranscriptEvent,
  StoppedRecording,
  UnwantedRecording
} from '../recording/recording-events.ts'
import type { RecordingStartRequest, RecordingState } from '../recording/recording-state.ts'
import type { ApiFetchRequest, ApiFetchResponse } from '#packages/openapi-client/operations/index.ts'
import type { AuthSession, SignedInUser } from '../session/auth-session.ts'
import type { MeetingApp, SpeakerIdentificationConfig, SpeakerIdentificationStatus } from '../speakers/speaker-identification.ts'
import type { FullDiskAccessRevealAnswer, ImessageConnectionSnapshot, PhotonReadinessResult } from '../texts/connection.ts'
import type {
  ContactMessagesPage,
  ConversationEligibility,
  ConversationPage,
  EligibilityRequest,
  ImessageHandle,
  ListConversationsRequest
} from '../texts/conversations.ts'
import type {
  HistoryImportCapability,
  HistoryImportProgress,
  HistoryImportQueueRequest,
  HistoryImportRecord,
  HistoryImportStartRequest
} from '../texts/history-import.ts'
import type { HistoryMode, OwnerSyncPolicy } from '../texts/sync-policy.ts'
import type { PendingSyncPrompt, PromptAnswer } from '../texts/sync-prompts.ts'
import type { UpdateChannel, UpdateDownloadProgress, UpdateStatus } from '../updates/update-status.ts'
import type { NubTranscriptState } from '../windows/live-transcript.ts'
import type { MeetingClosedNotice } from '../windows/meeting-closed-notice.ts'
import type { MenuBarSnapshot } from '../windows/menu-bar-snapshot.ts'
import type { NotificationClick, NotificationRecord } from '../windows/notification-record.ts'
import type { InteractiveRect, NubSnapshot, NubTranscriptHover, NubVideoState } from '../windows/recording-nub.ts'
import type { SourcePickerEvent, SourcePickerState } from '../windows/source-picker.ts'
import type { IpcResult } from './ipc-result.ts'

/**
 * The calls that a page makes and the main process answers: what a page passes and what it gets back.
 * A refusal is an answer where the type is an `IpcResult`; anywhere else the call fails.
 */
interface InvokeChannels {
  'auth:login': () => void
  'auth:logout': () => void
  'auth:get-token': () => string | null
  'auth:get-session': () => AuthSession | null
  'auth:is-authenticated': () => boolean

  'shell:open-external': (url: string) => IpcResult
  'shell:open-in-browser': (url: string) => IpcResult

  'api:fetch': (options: ApiFetchRequest) => ApiFetchResponse

  'note-draft:load': (key: LocalNoteDraftKey) => LocalNoteDraftRecord | null
  'note-draft:list-unsent': () => LocalNoteDraftRecord[]
  'note-draft:save': (record: LocalNoteDraftRecord) => IpcResult<{ savedAt: number }>
  'note-draft:delete': (key: LocalNoteDraftKey) => void

  'recording:start': (request: RecordingStartRequest) => IpcResult
  /** The user wants to record this meeting, or a note that still gets one. What is said from now on is kept for it. */
  'recording:hear-ahead': (recording: PressedRecording) => IpcResult
  /** That note has got its meeting. */
  'recording:meeting-made': (note: { noteId: string; meetingId: string }) => IpcResult
  /** No recording comes of it, and what was said for it is thrown away. */
  'recording:discard': (meetingId: string) => IpcResult
  /** Answers whether the main process has the start tried again, which it does when it lacked something that can come back. */
  'recording:start-later': (start: FailedRecordingStart) => IpcResult<{ isWaiting: boolean }>
  'recording:stop': (stop: StoppedRecording) => IpcResult
  'recording:get-state': () => RecordingState
  'recording:get-diagnostics': () => RecordingDiagnosticsSnapshot
  'recording:set-echo-cancellation-enabled': (enabled: boolean) => IpcResult
  'recording:set-echo-cancellation-same-device-bypass': (enabled: boolean) => IpcResult
  'recording:set-echo-cancellation-stock-config': (enabled: boolean) => IpcResult
  'recording:set-speaker-identification-config': (config: SpeakerIdentificationConfig) => IpcResult
  /** Null returns to the gateway's own choice. */
  'recording:set-transcription-path': (path: TranscriptionPath | null) => IpcResult
  'recording:set-gateway-language-preference': (preference: GatewayLanguagePreference | null) => IpcResult
  /** Null returns to the default gain. */
  'recording:set-capture-gain': (gain: number | null) => IpcResult
  'recording:transcript-persisted': (payload: TranscriptPersisted) => IpcResult
  /** Names the page's local meeting session; null forgets it. Answers how far a recording was when this one took the place of a lost one. */
  'recording:note-session-id': (request: { sessionId: string | null; lostSessionId?: string }) => IpcResult<{ sessionBeganMs?: number }>
  'recording:stop-expired-session': (request: { sessionId: string }) => IpcResult<{ stopped: boolean }>

  'speaker-identification:get-status': () => SpeakerIdentificationStatus
  'speaker-identification:request-accessibility': () => SpeakerIdentificationStatus
  'speaker-identification:dismiss-accessibility-prompt': () => { success: boolean }
  'speaker-identification:dismiss-extension-suggestion': (meetingId: string) => { success: boolean }
  'speaker-identification:install-extension': () => { success: boolean }

  'recording-nub:get-snapshot': () => NubSnapshot | null
  'recording-nub:transcript-get-state': () => NubTranscriptState | null
  'recording-nub:source-picker-get-state': () => SourcePickerState | null

  'notification:schedule-meeting-closed': (notice: MeetingClosedNotice) => IpcResult

  'chat:notify-completion': (payload: { chatId: string; title: string; preview: string }) => void

  'imessage:get-photon-readiness': () => PhotonReadinessResult
  'imessage:connect': () => ImessageConnectionSnapshot
  'imessage:disconnect': () => ImessageConnectionSnapshot
  'imessage:verify-device': () => ImessageConnectionSnapshot
  'imessage:start-sync': () => ImessageConnectionSnapshot
  'imessage:get-connection-status': () => ImessageConnectionSnapshot
  'imessage:reveal-app-for-full-disk-access': () => FullDiskAccessRevealAnswer
  'imessage:restart-app': () => void
  'imessage:list-eligible-conversations': (request?: ListConversationsRequest) => ConversationPage
  'imessage:get-history-import-capability': () => HistoryImportCapability
  'imessage:evaluate-eligibility': (request: EligibilityRequest) => ConversationEligibility[]
  'imessage:get-sync-policy': (connectionId: string) => OwnerSyncPolicy
  'imessage:set-auto-sync': (connectionId: string, expectedRevision: number, autoSyncEnabled: boolean) => OwnerSyncPolicy
  'imessage:enable-chat': (
    connectionId: string,
    expectedRevision: number,
    handle: ImessageHandle,
    historyMode: HistoryMode
  ) => OwnerSyncPolicy
  'imessage:disable-chat': (connectionId: string, expectedRevision: number, handle: ImessageHandle) => OwnerSyncPolicy
  'imessage:dismiss-chat': (connectionId: string, handle: ImessageHandle) => OwnerSyncPolicy
  'imessage:add-contact-exclusion': (connectionId: string, expectedRevision: number, subjectId: string) => OwnerSyncPolicy
  'imessage:remove-contact-exclusion': (connectionId: string, expectedRevision: number, subjectId: string) => OwnerSyncPolicy
  'imessage:add-list-exclusion': (connectionId: string, expectedRevision: number, subjectId: string) => OwnerSyncPolicy
  'imessage:remove-list-exclusion': (connectionId: string, expectedRevision: number, subjectId: string) => OwnerSyncPolicy
  /** Answered when the import has ended, however it went; its state tells. */
  'imessage:start-history-import': (request: HistoryImportStartRequest) => void
  'imessage:queue-history-import': (request: HistoryImportQueueRequest) => void
  'imessage:cancel-history-import': () => void
  'imessage:get-history-import-state': () => HistoryImportProgress | null
  'imessage:get-contact-messages': (contactId: string, cursor?: string | null) => ContactMessagesPage
  'imessage:list-history-imports': () => HistoryImportRecord[]
  'imessage:list-pending-prompts': () => PendingSyncPrompt[]
  'imessage:answer-prompt': (request: PromptAnswer) => void

  'settings:get-permissions-status': () => PermissionsStatus
  'settings:get-launch-at-login': () => LaunchAtLoginState
  'settings:set-launch-at-login': (enabled: boolean) => LaunchAtLoginState

  'permissions:request-microphone': () => PermissionsStatus
  /** Asks for the computer's own sound, in spite of the name. */
  'permissions:request-screen-recording': () => PermissionsStatus
  'permissions:request-screen-capture': () => void

  'meeting-media:is-available': () => boolean
  'meeting-media:set-feature-enabled': (enabled: boolean) => void
  'meeting-media:list-windows': () => MeetingMediaSource[]
  'meeting-media:choose-output-directory': () => string | null
  'meeting-media:start': (options: CaptureStartOptions) => CaptureStartResult
  'meeting-media:mark-video-started': (sessionId: string, diagnostics?: MeetingMediaVideoDiagnostics, startedAt?: number) => void
  'meeting-media:append-chunk': (sessionId: string, chunk: Uint8Array) => void
  'meeting-media:append-video-timestamp': (sessionId: string, entry: VideoTimestamp) => void
  /** Null when the session is not the one being captured. */
  'meeting-media:stop': (
    sessionId: string,
    reason?: MeetingMediaStopReason,
    diagnostic?: RecorderDiagnostic,
    /** When the page has ended the video. The main process can have stood still since. */
    endedAt?: number
  ) => CaptureResult | null
  'meeting-media:get-resumable-capture': () => ResumableCapture | null
  'meeting-media:resume-capture': (sessionId: string, sourceId: string) => CaptureStartResult
  /** Without a session, the last recording. */
  'meeting-media:export-playback': (sessionId?: string) => MeetingMediaPlayback
  'meeting-media:get-latest-recording': (meetingId: string) => RecordingIndexEntry | null
  'meeting-media:list-recordings': (meetingId: string) => RecordingIndexEntry[]
  'meeting-media:list-meetings-with-video': () => string[]
  'meeting-media:get-storage-usage': () => MeetingMediaStorageUsage
  'meeting-media:delete-recordings': (sessionIds: string[]) => DeletedRecordings
  /** For a meeting that the backend has deleted. */
  'meeting-media:delete-of-meeting': (meetingId: string) => void
  /** Without a session, the folder of all recordings. */
  'meeting-media:reveal-output': (sessionId?: string) => void

  'meeting-video-upload:is-available': () => boolean
  'meeting-video-upload:get-state': (sessionId: string) => MeetingVideoUploadState
  'meeting-video-upload:start': (sessionId: string) => MeetingVideoUploadState
  'meeting-video-upload:pause': (sessionId: string) => MeetingVideoUploadState

  'preferences:get-notifications': () => NotificationPreferences
  'preferences:set-notifications': (prefs: Partial<NotificationPreferences>) => NotificationPreferences
  'preferences:set-sync-enabled': (enabled: boolean) => IpcResult
  'preferences:get-appearance': () => AppearancePreferences
  'preferences:set-appearance': (prefs: Partial<AppearancePreferences>) => AppearancePreferences

  'window:is-fullscreen': () => boolean

  'update:check': () => void
  'update:install': () => void
  'update:get-status': () => UpdateStatus
  'update:get-available-version': () => string | null
  'update:get-channel': () => UpdateChannel
}

/** The messages that a page posts without getting an answer. */
export interface SendChannels {
  'recording-nub:open-meeting': () => void
  'recording-nub:open-kiroa': () => void
  'recording-nub:stop-recording': (pressedAt?: number) => void
  'recording-nub:create-note': () => void
  'recording-nub:report-interactive-rects': (rects: InteractiveRect[]) => void
  'recording-nub:drag-start': () => void
  'recording-nub:drag-end': () => void
  'recording-nub:transcript-close': () => void
  'recording-nub:transcript-hover': (hover: NubTranscriptHover) => void
  'recording-nub:update-video-state': (state: NubVideoState) => void
  'recording-nub:video-control': () => void
  'recording-nub:source-picker-refresh': () => void
  'recording-nub:source-picker-choose': (choice: { sourceId: string }) => void
  'recording-nub:source-picker-close': () => void
  'recording-nub:source-picker-open-settings': () => void
  'recording-nub:transcript-allow-accessibility': () => void
  'recording-nub:transcript-dismiss-speaker-names': () => void
  'recording-nub:transcript-open-meeting': () => void

  'notification-window:action': (payload: { notificationId: string; actionId: string }) => void
  'notification-window:request-resize': (payload: { notificationId: string; height: number }) => void
  'notification-window:swipe-move': (payload: { notificationId: string; offsetX: number }) => void
  'notification-window:swipe-end': (payload: { notificationId: string; dismiss: boolean }) => void

  'system-audio-overlay:ready': () => void
  'system-audio-overlay:dismiss': () => void
  'system-audio-overlay:start-drag': () => void

  'menu-bar:update': (snapshot: MenuBarSnapshot) => void

  /** The page hears recording events from now on, so those held for it may come. */
  'renderer:ready': () => void
  /** The computer has a network again. The page hears of that first. */
  'network:online': () => void

  'startup:renderer-app-ready': () => void
}

/** The messages that the main process posts to a page, each with at most one value. */
export interface EventChannels {
  'auth:success': (user: SignedInUser) => void
  'auth:session-expired': (event: { message: string }) => void
  /** Why a sign-in failed. */
  'auth:error': (event: { error: string }) => void

  'recording:permissions-granted': (event: Record<string, never>) => void
  'recording:permissions-missing': (event: Record<string, never>) => void
  'recording:started': (event: RecordingStartedEvent) => void
  /** Nothing more is heard, but the last words may take a while to come. */
  'recording:ending': (event: RecordingEndingEvent) => void
  /** The window is null when nothing was being recorded. */
  'recording:ended': (event: { windowId: string | null }) => void
  /** Null when an interrupted recording is not waited for any more. */
  'recording:interruption': (interruptions: RecordingInterruption[]) => void
  /** The page is to do what the user's "Resume" does. */
  'recording:resume': (recording: RecordingResumption) => void
  /** Nothing more is heard for this meeting, or for the note with this route id: it was stopped, or its call is over. */
  'recording:unwanted': (recording: UnwantedRecording) => void
  'recording:realtime-transcript': (event: RecordingTranscriptEvent) => void
  'recording:audio-level': (levels: AudioLevels) => void
  'recording:error': (event: RecordingErrorEvent) => void
  'recording:speaker-unavailable': (event: { message: string; windowId?: string | null }) => void
  'recording:speaker-recovered': (event: { windowId?: string | null }) => void
  'recording:auto-stopped': (event: RecordingAutoStoppedEvent) => void
  'recording:max-duration-warning': (recording: RecordingReference) => void
  'recording:quiet-warning': (recording: RecordingReference) => void
  'recording:quiet-changed': (event: { windowId: string; isQuiet: boolean }) => void
  'recording:reconnecting': (event: { attempt: number; maxAttempts: number }) => void
  'recording:reconnected': (event: { isWhole: boolean }) => void
  'recording:reconnect-failed': (recording: RecordingReference & { lacked: RecordingNeed }) => void

  'speaker-identification:accessibility-prompt': (event: { app: MeetingApp }) => void
  'speaker-identification:accessibility-prompt-hide': () => void
  'speaker-identification:status-changed': () => void

  'recording-nub:snapshot': (snapshot: NubSnapshot) => void
  'recording-nub:open-active-meeting': (event: { meetingId: string | null }) => void
  /** The nub's message of the same name, passed on to the main window. */
  'recording-nub:create-note': () => void
  'recording-nub:pointer-presence': (isInside: boolean) => void
  'recording-nub:transcript-state': (state: NubTranscriptState | null) => void
  'recording-nub:source-picker-state': (state: SourcePickerState) => void
  'recording-nub:source-picker-event': (event: SourcePickerEvent) => void

  'notification:received': (notification: NotificationRecord) => void
  'notification:clicked': (click: NotificationClick) => void

  'notification-window:animate-out': () => void
  'notification-window:recording-state': (isRecording: boolean) => void

  'chat:focus-and-open-panel': (event: { chatId: string }) => void

  'imessage:history-import-progress': (progress: HistoryImportProgress) => void
  /** Null when any contact may be concerned. */
  'imessage:contact-messages-changed': (contactId: string | null) => void
  'imessage:pending-prompts-changed': (prompts: PendingSyncPrompt[]) => void
  'imessage:prompt-alert': (prompt: PendingSyncPrompt) => void

  'settings:open': () => void

  /** The app's icon as the data URL of a PNG. */
  'system-audio-overlay:app-icon': (dataUrl: string) => void

  'meeting-media:event': (event: MeetingMediaEvent) => void

  'meeting-video-upload:event': (event: { sessionId: string; state: MeetingVideoUploadState }) => void

  'menu-bar:start-transcription': () => void
  /** The meeting is null when the backend has none for the event yet. */
  'menu-bar:open-event': (event: { meetingId: string | null }) => void

  'preferences:notifications-changed': (prefs: NotificationPreferences) => void

  'window:fullscreen-changed': (isFullscreen: boolean) => void

  'update:checking': () => void
  'update:available': (update: { version: string; releaseNotes: string | null }) => void
  'update:not-available': () => void
  'update:download-progress': (progress: UpdateDownloadProgress) => void
  'update:downloaded': (update: { version: string }) => void
  'update:error': (failure: { message: string }) => void
}

export type InvokeChannel = keyof InvokeChannels
export type InvokeArguments<C extends InvokeChannel> = Parameters<InvokeChannels[C]>
export type InvokeAnswer<C extends InvokeChannel> = ReturnType<InvokeChannels[C]>

export type SendChannel = keyof SendChannels
export type SendArguments<C extends SendChannel> = Parameters<SendChannels[C]>

export type EventChannel = keyof EventChannels
export type EventPayload<C extends EventChannel> = Parameters<EventChannels[C]>

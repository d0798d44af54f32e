/*
 * Connects the main window's page to the recording service. A request is first checked, by a
 * schema or a normalizer, and only its cleaned form goes on to the service; the page gets back
 * whether that succeeded, with an error text if not. State and diagnostics are answered as they
 * are, without that wrapping. The channels are all registered before the service learns of the
 * window and is initialized, so the page can be answered while initialization runs and also after
 * it has failed.
 */
import * as z from 'zod'
import {
  boundVocabulary,
  normalizeLanguagePreference,
  normalizeTranscriptionPath,
  transcriptPersistedSchema
} from '#packages/transcription-protocol/index.ts'
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import type { IpcResult } from '#shared/channels/ipc-result.ts'
import { RECORDING_NEEDS } from '#shared/recording/recording-events.ts'
import { RECORDING_MODES, START_WITHDRAWN_MESSAGE } from '#shared/recording/recording-state.ts'
import { setCaptureGain } from '../capture/capture-gain.ts'
import { answerMainWindow, hearMainWindow } from '../core/channels/page-calls.ts'
import { messageOf } from '../core/errors/message-of.ts'
import { getMainWindow } from '../core/main-window/current-main-window.ts'
import { network } from '../core/network/network.ts'
import { handleSetSpeakerIdentificationConfig } from '../speakers/speaker-config.ts'
import type { EchoCancellationWishes } from '../transcription/hearing.ts'
import { setEchoCancellationWish } from './echo-cancellation-wishes.ts'
import { log } from './recording-log.ts'
import { recordingService } from './recording-service.ts'
import { answerWithFlags } from './remembered-flags.ts'

/**
 * Since an empty id is refused, null or a missing field is the one way to say that there is no
 * session.
 */
const sessionId = z.string().min(1).max(128)
const recordingMode = z.enum(RECORDING_MODES)

/**
 * Unknown keys are stripped. The meeting id may be null but not missing, while keyterms may be
 * missing but not null. Their transform runs during parsing, so the service gets only the bounded
 * list.
 */
const recordingStartSchema = z.object({
  meetingId: z.string().nullable(),
  mode: recordingMode,
  keyterms: z.array(z.string()).transform(boundVocabulary).optional(),
  meetingTitle: z.string().optional(),
  sessionId: sessionId.optional()
})
/**
 * Unlike a start, this needs a real meeting id, and the title has to be given even if it is null.
 */
const pressedRecordingSchema = z.object({
  meetingId: z.string(),
  meetingTitle: z.string().nullable(),
  mode: recordingMode,
  pressedAt: z.number()
})
/**
 * The payload as a whole may be missing, for a plain stop that names no meeting. Once there is
 * one, it must say when the stop was pressed.
 */
const stoppedRecordingSchema = z.object({ meetingId: z.string().optional(), pressedAt: z.number() }).optional()
const meetingMadeSchema = z.object({ noteId: z.string(), meetingId: z.string() })
/**
 * Null and a missing value differ for `lacked`: RecordingNeeds.startLater does not wait at all on
 * null, but finds out for itself what is lacking when the value is undefined.
 */
const startLaterSchema = z.object({ meetingId: z.string(), lacked: z.enum(RECORDING_NEEDS).nullish() })
const noteSessionIdSchema = z.object({ sessionId: sessionId.nullable(), lostSessionId: sessionId.optional() })
const stopExpiredSessionSchema = z.object({ sessionId })

/** Lets the page start and stop recordings, and say how it wants them. */
export async function registerRecordingHandlers(): Promise<void> {
  answerMainWindow(IPC_CHANNELS.RECORDING_START, (payload) =>
    withValid(recordingStartSchema, payload, 'Invalid recording start input:', async (request) => {
      try {
        await recordingService.startMeetingRecording(request)
        return { success: true }
      } catch (error) {
        const { meetingId, mode } = request
        const message = messageOf(error, 'Failed to start recording')
        // A withdrawn start is still answered as a failure, with its message, but is no error for
        // the log. Of the request, only the meeting id and the mode are logged, not the title or
        // the keyterms.
        if (message !== START_WITHDRAWN_MESSAGE) log.error('Failed to start meeting recording:', { meetingId, mode, error: String(error) })
        return { success: false, error: message }
      }
    })
  )
  answerMainWindow(IPC_CHANNELS.RECORDING_HEAR_AHEAD, (payload) =>
    withValid(pressedRecordingSchema, payload, 'Invalid hear-ahead payload:', (recording) => {
      recordingService.recordings.press(recording)
      return { success: true }
    })
  )
  answerMainWindow(IPC_CHANNELS.RECORDING_MEETING_MADE, (payload) =>
    withValid(meetingMadeSchema, payload, 'Invalid meeting-made payload:', ({ noteId, meetingId }) => {
      recordingService.recordings.meetingMade(noteId, meetingId)
      return { success: true }
    })
  )
  answerMainWindow(IPC_CHANNELS.RECORDING_DISCARD, (payload) =>
    withValid(z.string(), payload, 'Invalid discard payload:', (meetingId) => {
      recordingService.recordings.discard(meetingId)
      return { success: true }
    })
  )
  // Success only says that the request was carried out. Whether the recording now waits to be
  // tried again stands in `isWaiting`.
  answerMainWindow(IPC_CHANNELS.RECORDING_START_LATER, (payload) =>
    withValid(startLaterSchema, payload, 'Invalid start-later payload:', async (start) => ({
      success: true,
      isWaiting: await recordingService.recordings.startLater(start)
    }))
  )
  answerMainWindow(IPC_CHANNELS.RECORDING_STOP, (payload) =>
    withValid(stoppedRecordingSchema, payload, 'Invalid stop payload:', async (stop): Promise<IpcResult> => {
      // Without a payload both arguments are undefined.
      await recordingService.stopRecording(stop?.meetingId, stop?.pressedAt)
      return { success: true }
    })
  )
  answerMainWindow(IPC_CHANNELS.RECORDING_GET_STATE, () => recordingService.getState())
  answerMainWindow(IPC_CHANNELS.RECORDING_GET_DIAGNOSTICS, () => recordingService.diagnosticsSnapshot())
  registerWishes()

  // These two are only heard; the page gets no reply to them.
  hearMainWindow(IPC_CHANNELS.RENDERER_READY, () => recordingService.markRendererReady())
  hearMainWindow(IPC_CHANNELS.NETWORK_ONLINE, () => network.noteBack())

  answerMainWindow(IPC_CHANNELS.RECORDING_NOTE_SESSION_ID, (payload) =>
    withValid(noteSessionIdSchema, payload, 'Invalid note-session-id payload:', ({ sessionId, lostSessionId }) => {
      try {
        // Ids cannot be empty here, so this is falsy only when one of them is null or missing.
        // With a null sessionId and a lostSessionId of "a", nothing is replaced: null is noted as
        // the local session, and `sessionBeganMs` stays undefined.
        const isReplacement = sessionId && lostSessionId
        const sessionBeganMs = isReplacement ? recordingService.replaceLostSession(lostSessionId, sessionId) : undefined
        if (!isReplacement) recordingService.noteLocalSessionId(sessionId)
        return { success: true, sessionBeganMs }
      } catch (error) {
        return { success: false, error: messageOf(error, 'Failed to set recording session identity') }
      }
    })
  )
  // When the session is not the one being recorded, the answer is still a success, with `stopped`
  // false.
  answerMainWindow(IPC_CHANNELS.RECORDING_STOP_EXPIRED_SESSION, (payload) =>
    withValid(stopExpiredSessionSchema, payload, 'Invalid stop-expired-session payload:', async (request) => ({
      success: true,
      stopped: await recordingService.stopExpiredSession(request.sessionId)
    }))
  )
  answerMainWindow(IPC_CHANNELS.RECORDING_TRANSCRIPT_PERSISTED, (payload) =>
    withValid(transcriptPersistedSchema, payload, 'Invalid transcript-persisted payload:', (persisted) => {
      recordingService.noteTranscriptPersisted(persisted)
      return { success: true }
    })
  )
  log.info('Recording IPC handlers registered')

  // The page may say at any moment that it listens, and that counts only for a window that the service knows.
  const window = getMainWindow()
  // This has to come before the wait below. Taking on a new window sets its readiness back to
  // false in PageDelivery, so doing it afterwards would lose what the page had said meanwhile.
  if (window) recordingService.setMainWindow(window)
  try {
    await recordingService.initialize()
  } catch (error) {
    // The error ends here, so that whoever awaits the registration goes on and the page can still
    // ask for state, wishes and diagnostics.
    log.error('Recording provider initialization failed (IPC handlers still active):', error)
  }
}

/** What the page wishes for its next recordings; the gain holds at once. */
function registerWishes(): void {
  // The call returns the handler for this one wish; nothing is set until the handler runs.
  answerWithFlags(IPC_CHANNELS.RECORDING_SET_ECHO_CANCELLATION_ENABLED, takeEchoCancellationWish('echoCancellation'))
  answerWithFlags(
    IPC_CHANNELS.RECORDING_SET_ECHO_CANCELLATION_SAME_DEVICE_BYPASS,
    takeEchoCancellationWish('echoCancellationSameDeviceBypass')
  )
  answerWithFlags(IPC_CHANNELS.RECORDING_SET_ECHO_CANCELLATION_STOCK_CONFIG, takeEchoCancellationWish('echoCancellationStockConfig'))
  answerWithFlags(IPC_CHANNELS.RECORDING_SET_SPEAKER_IDENTIFICATION_CONFIG, handleSetSpeakerIdentificationConfig)

  answerMainWindow(IPC_CHANNELS.RECORDING_SET_TRANSCRIPTION_PATH, (payload: unknown) => {
    const path = normalizeTranscriptionPath(payload)
    // The normalizer answers null for an unknown path as well as for null itself, so only the
    // payload tells them apart. "gateway" gives null without being null, and is refused; so is a
    // missing payload.
    if (path === null && payload !== null) return { success: false, error: 'Expected a known transcription path or null' }
    recordingService.setTranscriptionPath(path)
    return { success: true }
  })
  answerMainWindow(IPC_CHANNELS.RECORDING_SET_GATEWAY_LANGUAGE_PREFERENCE, (payload: unknown) => {
    // Here a malformed preference comes back as undefined, which leaves null free to mean that
    // there is no preference.
    const preference = payload === null ? null : normalizeLanguagePreference(payload)
    if (preference === undefined) return { success: false, error: 'Expected a well-formed language preference or null' }
    recordingService.setGatewayLanguagePreference(preference)
    return { success: true }
  })
  answerMainWindow(IPC_CHANNELS.RECORDING_SET_CAPTURE_GAIN, (gain: unknown) => {
    // Number.isFinite converts nothing, so the string "2" is refused just like NaN or undefined.
    // The range is not checked here: 9 passes, and setCaptureGain limits it.
    if (gain !== null && !Number.isFinite(gain)) return { success: false, error: 'Expected a finite number or null' }
    setCaptureGain(gain as number | null)
    return { success: true }
  })
}

function takeEchoCancellationWish(wish: keyof EchoCancellationWishes): (isOn: unknown) => IpcResult {
  return (isOn) => {
    // Truthy values do not count, so 1 is refused and the wish stays as it was.
    if (typeof isOn !== 'boolean') return { success: false, error: 'Expected boolean payload' }
    setEchoCancellationWish(wish, isOn)
    return { success: true }
  }
}

/** Answers a payload of the right form, and refuses any other. */
function withValid<S extends z.ZodType, Data extends object>(
  schema: S,
  payload: unknown,
  complaint: string,
  answer: (request: z.output<S>) => IpcResult<Data> | Promise<IpcResult<Data>>
): IpcResult<Data> | Promise<IpcResult<Data>> {
  // safeParse returns its error instead of throwing it. The answer then works with the parsed data
  // and never with the raw payload, or unknown keys and unbounded keyterms would get through.
  const { data, error } = schema.safeParse(payload)
  // The error decides, not the data, because undefined is valid data for an optional schema such
  // as that of a stop.
  if (!error) return answer(data as z.output<S>)
  log.error(complaint, z.flattenError(error).fieldErrors)
  // The page gets the message of the first issue only, while the log has the errors of every
  // field.
  return { success: false, error: `Invalid input: ${error.issues[0]?.message}` }
}

/*
 * Answers the page's calls about a meeting video's upload (is it available, how does it stand,
 * start, pause) and sends each state that the uploader emits back to the page as an event. A
 * session id from the page is checked first, and for the state and the start it must also lead to
 * an uploadable recording. What the uploader reports as a failure is logged in a reduced form.
 */
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import { answerMainWindow } from '../../core/channels/page-calls.ts'
import { sendToPage } from '../../core/channels/send-to-page.ts'
import { getMainWindow } from '../../core/main-window/current-main-window.ts'
import { getSession } from '../../core/session/stored-session.ts'
import { getUploadableMeetingMediaRecording, setMeetingMediaUploadCheck } from '../recordings/recording-use.ts'
import { fileSystem } from './file-system.ts'
import {
  completeRecording,
  createPartUploadUrl,
  createRecording,
  getRecording,
  isRecordingUploadEnabled,
  MeetingRecordingApiError
} from './meeting-recordings-api.ts'
import { MeetingVideoUploader } from './meeting-video-uploader.ts'
import { putPart } from './put-part.ts'
import { log } from './upload-log.ts'

const MAX_SESSION_ID_LENGTH = 256

/** Makes the one uploader of the app, and lets the main window's page use it. */
export function registerMeetingVideoUploadHandlers(): void {
  const uploader = new MeetingVideoUploader({
    api: { createRecording, getRecording, createPartUploadUrl, completeRecording },
    fileSystem,
    getSession,
    putPart,
    emit: (sessionId, state) => sendToPage(getMainWindow(), IPC_CHANNELS.MEETING_VIDEO_UPLOAD_EVENT, { sessionId, state }),
    onFailure: (error) => log.warn('Meeting video upload failed', describeFailure(error))
  })
  // Lets the recordings' side ask whether a session is uploading, and pause it, without holding
  // the uploader itself.
  setMeetingMediaUploadCheck(
    (sessionId) => uploader.isUploading(sessionId),
    (sessionId) => void uploader.pause(sessionId)
  )

  answerMainWindow(IPC_CHANNELS.MEETING_VIDEO_UPLOAD_IS_AVAILABLE, async () => {
    const session = getSession()
    // Without a session the answer is false, and the backend is not asked.
    return session !== undefined && (await isRecordingUploadEnabled(session))
  })
  answerMainWindow(IPC_CHANNELS.MEETING_VIDEO_UPLOAD_GET_STATE, async (sessionId) => {
    const recording = await getUploadableMeetingMediaRecording(checked(sessionId))
    // A recording that cannot be uploaded reads as not uploaded here, whereas a start throws for
    // it.
    return recording ? await uploader.getState(recording) : { status: 'not-uploaded' }
  })
  answerMainWindow(IPC_CHANNELS.MEETING_VIDEO_UPLOAD_START, async (sessionId) => {
    const recording = await getUploadableMeetingMediaRecording(checked(sessionId))
    if (!recording) throw new Error('recording is not ready to upload')
    return uploader.start(recording)
  })
  // A pause needs no lookup, so it reaches the uploader even when the recording no longer counts
  // as uploadable.
  answerMainWindow(IPC_CHANNELS.MEETING_VIDEO_UPLOAD_PAUSE, (sessionId) => uploader.pause(checked(sessionId)))
}

/**
 * The page's argument can be anything at run time, so it is rejected here before it reaches a
 * lookup or the uploader.
 */
function checked(sessionId: unknown): string {
  if (!isSessionId(sessionId)) throw new Error('invalid recording')
  return sessionId
}

function isSessionId(value: unknown): value is string {
  return typeof value === 'string' && value.length > 0 && value.length <= MAX_SESSION_ID_LENGTH
}

/** Never an error's message, which may hold a signed address or a path. */
function describeFailure(error: unknown): object {
  // Other errors leave only their name, such as "PartRejected", and a thrown value that is no
  // Error leaves its type, such as "string".
  if (!(error instanceof MeetingRecordingApiError)) return { errorName: error instanceof Error ? error.name : typeof error }
  const { operation, status, errorCode } = error
  return { operation, status, errorCode }
}

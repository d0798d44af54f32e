/** The user's switches for notices and recording habits. All but the last two follow the user from device to device. */
export interface NotificationPreferences {
  meetingDetection: boolean
  scheduledMeetings: boolean
  quietRecordingWarning: boolean
  preferBotRecording: boolean
  identifySpeakersByName: boolean
  autoStopNotification: boolean
  meetingVideoRecording: boolean
  menuBarVisible: boolean
  floatingWidgetVisible: boolean
}

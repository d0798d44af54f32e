import { hostPlatform } from '#native/host/host-platform.ts'
import type { DetectionUpdate } from '../meetings/detection/detection-update.ts'
import type { MeetingDetectionService } from '../meetings/detection/meeting-detection-service.ts'
import { extensionBrowserName, meetingAppForBundleId } from './meeting-apps.ts'
import { SPEAKER_IDENTIFICATION_EVENTS, type SpeakerIdentificationService } from './speaker-identification.ts'

/** Tells the service, for as long as a recording lasts, which app the call is in. */
export function watchMeetingAppsForSpeakerIdentification(service: SpeakerIdentificationService, detection: MeetingDetectionService): void {
  service.on(SPEAKER_IDENTIFICATION_EVENTS.RECORDING_STARTED, ({ appReaders, meetHosts }) => {
    if (!appReaders || hostPlatform() !== 'darwin') return
    const onUpdate = (update: DetectionUpdate) => noteHolder(service, update, meetHosts)
    detection.on('update', onUpdate).start()
    service.once(SPEAKER_IDENTIFICATION_EVENTS.RECORDING_STOPPED, () => detection.off('update', onUpdate).stop())
  })
}

/** A browser holds the microphone for many reasons, so a meeting app of its own comes first. */
function noteHolder(service: SpeakerIdentificationService, update: DetectionUpdate, meetHosts: readonly string[]): void {
  const holders = update.processes.filter(({ bundleId }) => meetingAppForBundleId(bundleId, meetHosts))
  const desktopApp = holders.find(({ bundleId }) => meetingAppForBundleId(bundleId, meetHosts) !== 'meet')
  const holder = desktopApp ?? holders[0]
  service.noteMeetingDetection({ update, holderBundleId: holder?.bundleId })
  service.noteMeetingAppOnMic(holder)
  const browser = update.processes.find(({ bundleId }) => extensionBrowserName(bundleId))
  if (browser && !desktopApp) service.noteBrowserOnMic(browser.bundleId)
}

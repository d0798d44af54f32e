import { SoundLog } from './sound-log.ts'

/** What was heard and waits to be written down, a file for each recording. It outlives the app. */
export class SoundFiles {
  readonly folder: () => string

  constructor(folder: () => string) {
    this.folder = folder
  }

  /** The log of a new recording. It has no file while little waits. */
  begin(about: object): SoundLog {
    return new SoundLog(about)
  }

  /** What earlier runs of the app have left, the oldest first. To be asked once, before the first recording. */
  left(): { about: unknown; log: SoundLog }[] {
    return []
  }
}

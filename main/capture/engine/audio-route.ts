import type { AudioRouteSnapshot } from '#native/audio/audio-module.ts'
import { getAudioRouteSnapshot } from '../../core/sound/audio-module.ts'
import { describeAudioRoute } from '../describe-device.ts'

/** The default sound devices as capture last saw them. */
export class AudioRoute {
  /** Undefined until the first look. */
  lastRoute: { route: AudioRouteSnapshot | undefined; reason: string; atIso: string } | undefined

  /** Looks at the devices now and describes them for a log line. */
  observeRoute(reason: string): string {
    const route = getAudioRouteSnapshot()
    this.lastRoute = { route, reason, atIso: new Date().toISOString() }
    return describeAudioRoute(route)
  }
}

import { buildSettings } from '../build-settings.ts'
import { logger } from '../log/logger.ts'

/** Monitoring is done by the pages. The service has no client for a process without pages, so a build that asks for one is told. */
export async function initMonitoring(): Promise<void> {
  if (buildSettings.monitoringToken) logger.info('The main process has no monitoring client; only the pages are monitored')
}

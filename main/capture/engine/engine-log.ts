import { logger } from '../../core/log/logger.ts'

/** All parts of the capture engine speak under one name. */
export const log = logger.child({ service: 'AudioCaptureEngine' })

/*
 * Gives the upload code one logger that carries its service name.
 */
import { logger } from '../../core/log/logger.ts'

export const log = logger.child({ service: 'MeetingVideoUpload' })

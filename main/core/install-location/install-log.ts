/*
 * Gives the install steps one logger with a common service name.
 */
import { logger } from '../log/logger.ts'

export const log = logger.child({ service: 'InstallLocation' })

import { logger } from '../core/log/logger.ts'

/** All that has to do with recordings speaks under one name. */
export const log = logger.child({ service: 'Recording' })

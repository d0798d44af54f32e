import { logger } from '../log/logger.ts'

/** Tells of all that has to do with signing in and out. */
export const log = logger.child({ service: 'AuthService' })

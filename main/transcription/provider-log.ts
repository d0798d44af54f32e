import { logger } from '../core/log/logger.ts'

/** All parts of the recording provider speak under one name. */
export const log = logger.child({ service: 'GatewayProvider' })

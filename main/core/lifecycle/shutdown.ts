import { logger } from '../log/logger.ts'

let shuttingDown = false
let cleanupCompleted = false
let shutdownCleanupPromise: Promise<void> | undefined

export type CleanupTask = () => Promise<unknown> | void

/** From now on a closed window really closes. */
export function markShuttingDown(): void {
  shuttingDown = true
}

export function isShuttingDown(): boolean {
  return shuttingDown
}

export function markCleanupCompleted(): void {
  cleanupCompleted = true
}

/** Once true, a request to quit goes through. */
export function isCleanupCompleted(): boolean {
  return cleanupCompleted
}

/** Shuts every service down, once; every later call waits for the same end. */
export function shutDownOnce(loadTasks: () => Promise<readonly CleanupTask[]>, flushLogs: () => Promise<void>): Promise<void> {
  shutdownCleanupPromise ??= shutDown(loadTasks, flushLogs)
  return shutdownCleanupPromise
}

async function shutDown(loadTasks: () => Promise<readonly CleanupTask[]>, flushLogs: () => Promise<void>): Promise<void> {
  markShuttingDown()
  logger.info('Preparing services for app shutdown')
  try {
    const onComplete = (): void => logger.info('App shutdown cleanup complete')
    await completeShutdownCleanup({ cleanupTasks: await loadTasks(), flushLogs, onComplete })
  } catch (error) {
    logger.error('Failed to finish shutdown cleanup', error)
  } finally {
    markCleanupCompleted()
  }
}

/** Runs all tasks at once, waits for each whatever its outcome, then sends the last log lines. */
export async function completeShutdownCleanup(steps: {
  cleanupTasks: readonly CleanupTask[]
  flushLogs: () => Promise<void>
  onComplete: () => void
}): Promise<void> {
  await Promise.allSettled(steps.cleanupTasks.map(async (task) => task()))
  try {
    await steps.flushLogs()
  } finally {
    steps.onComplete()
  }
}

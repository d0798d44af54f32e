import { hostPlatform } from '#native/host/host-platform.ts'
import { launcherPath } from '#native/shell/desktop-entry.ts'
import { setJumpList, type JumpListTask } from '#native/shell/menus/jump-list.ts'
import { logger } from '../../core/log/logger.ts'
import { PRODUCT_NAME } from '../product-name.ts'

const TASK_ARG_PREFIX = '--kiroa-task='
const TASKS = ['open', 'quit'] as const

type Task = (typeof TASKS)[number]

/** What the app was started for from the taskbar's menu; the first such argument decides. */
export function jumpListTaskFromArgv(argv: readonly string[]): Task | undefined {
  return argv.flatMap((argument) => TASKS.filter((task) => argument === TASK_ARG_PREFIX + task))[0]
}

export function buildJumpListTasks({ execPath, appArgs }: { execPath: string; appArgs: readonly string[] }): [JumpListTask, JumpListTask] {
  const build = (task: Task, title: string, description: string): JumpListTask => ({
    program: execPath,
    arguments: [...appArgs.map((argument) => `"${argument}"`), TASK_ARG_PREFIX + task].join(' '),
    title,
    description,
    iconPath: execPath,
    iconIndex: 0
  })
  return [
    build('open', `Open ${PRODUCT_NAME}`, `Show the ${PRODUCT_NAME} window`),
    build('quit', `Quit ${PRODUCT_NAME}`, `Stop ${PRODUCT_NAME}, including any recording`)
  ]
}

export function installJumpList(): void {
  if (hostPlatform() !== 'win32') return
  setJumpList(buildJumpListTasks({ execPath: launcherPath(), appArgs: [] })).catch((error: unknown) =>
    logger.warn('Windows rejected the jump-list tasks', error)
  )
}

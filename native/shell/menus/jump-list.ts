import { join } from 'node:path'
import { app } from '../app.ts'
import { dataFolder, fileName, quote, writeIfChanged } from '../desktop-entry.ts'

/** A command in the menu of the app's taskbar button, which starts the program once more. */
export interface JumpListTask {
  program: string
  /** Parted by spaces; one that may hold a space stands in double quotes. */
  arguments: string
  title: string
  description: string
  /** Windows shows the picture at `iconIndex` of this file beside the title. */
  iconPath: string
  iconIndex: number
}

/** Makes the tasks the actions of the app's entry in the desktop's launcher and taskbar. A click on the entry itself runs the first. */
export async function setJumpList(tasks: readonly [JumpListTask, ...JumpListTask[]]): Promise<void> {
  if (process.platform !== 'linux') throw new Error('There is a jump list on Linux only.')
  await writeIfChanged(join(dataFolder(), 'applications', `${fileName()}.desktop`), desktopEntry(tasks))
}

/** The taskbar knows the app's windows by their class, and takes their picture and their menu from here. */
function desktopEntry(tasks: readonly [JumpListTask, ...JumpListTask[]]): string {
  const actions = tasks.map((task, index) => `\n[Desktop Action task-${index}]\nName=${task.title}\nExec=${commandOf(task)}\n`)
  return `[Desktop Entry]
Type=Application
Name=${app.name}
Icon=${app.icon}
StartupWMClass=${app.name}
Exec=${commandOf(tasks[0])}
Categories=Office;
Terminal=false
Actions=${tasks.map((_, index) => `task-${index};`).join('')}
${actions.join('')}`
}

function commandOf(task: JumpListTask): string {
  const args = [...task.arguments.matchAll(/"([^"]*)"|\S+/g)].map(([bare, quoted]) => quoted ?? bare)
  return [task.program, ...args].map(quote).join(' ')
}

import { execFile } from 'node:child_process'
import { isAbsolute } from 'node:path'
import { app } from './app.ts'

const CANCELLED = 1

/** The dialog writes the folder's name in the encoding of its language, of which "C" has letters for English only. */
function inUtf8({ LC_ALL, LANG, ...others }: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  return { ...others, LANG: LC_ALL || LANG, LC_CTYPE: 'C.UTF-8' }
}

/** Lets the user choose a folder or make one; answers nothing when they choose none. */
export function showFolderDialog({ title, start = app.getPath('home') }: { title: string; start?: string }): Promise<string | undefined> {
  const args = ['--file-selection', '--directory', '--modal', `--title=${title}`, `--filename=${start}/`]
  return new Promise((resolve, reject) => {
    const dialog = execFile('zenity', args, { env: inUtf8(process.env) }, (error, answer) => {
      const chosen = answer.replace(/\n$/, '')
      if (error) return error.code === CANCELLED ? resolve(undefined) : reject(error)
      // For a name that is not UTF-8 it answers "(null)".
      if (chosen && !isAbsolute(chosen)) return reject(new Error(`The folder's name cannot be read: ${chosen}`))
      resolve(chosen || undefined)
    })
    app.beforeExit(async () => void dialog.kill())
  })
}

import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { isAbsolute } from 'node:path'
import { app } from './app.ts'

const CANCELLED = 1

/** Lets the user choose a folder or make one; answers nothing when they choose none. */
export function showFolderDialog({ title, start = app.getPath('home') }: { title: string; start?: string }): Promise<string | undefined> {
  const args = ['--file-selection', '--directory', '--modal', `--title=${title}`, `--filename=${start}/`]
  return new Promise((resolve, reject) => {
    const dialog = execFile('zenity', args, (error, answer) => {
      const chosen = answer.replace(/\n$/, '')
      if (error) return error.code === CANCELLED ? resolve(undefined) : reject(error)
      // For a name that it can't write in the user's encoding the dialog answers "(null)", or with question marks in it.
      if (chosen && !(isAbsolute(chosen) && existsSync(chosen))) return reject(new Error(`The folder's name cannot be read: ${chosen}`))
      resolve(chosen || undefined)
    })
    app.beforeExit(async () => void dialog.kill())
  })
}

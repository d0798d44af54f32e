import { execFile } from 'node:child_process'
import { app } from './app.ts'

const CANCELLED = 1

/** Lets the user choose a folder or make one; answers nothing when they choose none. */
export function showFolderDialog({ title, start = app.getPath('home') }: { title: string; start?: string }): Promise<string | undefined> {
  const args = ['--file-selection', '--directory', '--modal', `--title=${title}`, `--filename=${start}/`]
  return new Promise((resolve, reject) => {
    const dialog = execFile('zenity', args, (error, chosen) => {
      if (!error) resolve(chosen.replace(/\n$/, '') || undefined)
      else if (error.code === CANCELLED) resolve(undefined)
      else reject(error)
    })
    app.beforeExit(async () => void dialog.kill())
  })
}

import { execFileSync } from 'node:child_process'

/** The titles of the windows that a person at this display can see or bring up. */
export function windowTitles(): string[] {
  const list = execFileSync('wmctrl', ['-l'], { encoding: 'utf8' }).trim()
  return list === '' ? [] : list.split('\n').map((line) => line.split(/ +/).slice(3).join(' '))
}

/** Clicks a window's close button. */
export function closeWindow(title: string): void {
  execFileSync('wmctrl', ['-c', title])
}

/** Presses keys in whichever window has the keyboard, such as "ctrl+n". */
export function pressKeys(...keys: string[]): void {
  execFileSync('xdotool', ['key', '--clearmodifiers', ...keys])
}

import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { onTestFinished } from 'vitest'

/** The windows that a person at this display can see or bring up. */
function windowsInReach(): { id: string; title: string }[] {
  const list = execFileSync('wmctrl', ['-l'], { encoding: 'utf8' }).trim()
  const parts = list === '' ? [] : list.split('\n').map((line) => line.split(/ +/))
  return parts.map(([id, , , ...title]) => ({ id: id!, title: title.join(' ') }))
}

export function windowTitles(): string[] {
  return windowsInReach().map(({ title }) => title)
}

/** Clicks a window's close button. */
export function closeWindow(title: string): void {
  execFileSync('wmctrl', ['-c', title])
}

export function fillsScreen(title: string): boolean {
  return stateOf(title).includes('FULLSCREEN')
}

export function isMinimized(title: string): boolean {
  return stateOf(title).includes('HIDDEN')
}

function stateOf(title: string): string {
  return execFileSync('xprop', ['-id', windowId(title), '_NET_WM_STATE'], { encoding: 'utf8' })
}

/** Presses keys in whichever window has the keyboard, such as "ctrl+n". */
export function pressKeys(...keys: string[]): void {
  execFileSync('xdotool', ['key', '--clearmodifiers', ...keys])
}

const BUTTONS: Record<string, string> = { left: '1', middle: '2', right: '3' }

/** Moves the pointer into a window and clicks there, with a key held if one is named, as in "ctrl+left". "hover" only moves it. */
export function useMouse(title: string, how: string, at = { x: 100, y: 100 }): void {
  const [button = '', key] = how.split('+').reverse()
  const click = button in BUTTONS ? ['click', BUTTONS[button]!] : []
  const moves = [1, 0].flatMap((off) => ['mousemove', '--window', windowId(title), String(at.x + off), String(at.y)])
  execFileSync('xdotool', [...moves, ...(key ? ['keydown', key, ...click, 'keyup', key] : click)])
}

/** Clicks at a place in a window, once or more, and types from that very moment, with real keys. */
export function pressAndType(title: string, at: { x: number; y: number }, text: string, clicks = 1): void {
  const place = ['mousemove', '--window', windowId(title), String(Math.round(at.x)), String(Math.round(at.y))]
  const click = ['click', '--repeat', String(clicks), '--delay', '120', '1']
  execFileSync('xdotool', [...place, ...click, 'type', '--delay', '40', text])
}

/** The colours that a person sees where a window is, whatever lies over it there, such as "ffffff". */
export function screenColors(id: string): string[] {
  const place = execFileSync('xwininfo', ['-id', id], { encoding: 'utf8' })
  const [x, y, width, height] = ['Absolute upper-left X', 'Absolute upper-left Y', 'Width', 'Height'].map(
    (name) => new RegExp(`${name}: +(\\d+)`).exec(place)?.[1]
  )
  const grab = `-loglevel error -f x11grab -draw_mouse 0 -video_size ${width}x${height} -i ${process.env.DISPLAY}+${x},${y}`
  const pixels = execFileSync('ffmpeg', `${grab} -frames:v 1 -pix_fmt rgb24 -f rawvideo -`.split(' '), { maxBuffer: Infinity })
  return [...new Set(pixels.toString('hex').match(/.{6}/g))]
}

/** The colours that a point of the screen shows one after the other, from now on until the test ends. */
export async function colorsAt(x: number, y: number): Promise<readonly string[]> {
  const grab = `-loglevel error -f x11grab -draw_mouse 0 -framerate 100 -video_size 1x1 -i ${process.env.DISPLAY}+${x},${y}`
  const film = spawn('ffmpeg', `${grab} -fps_mode passthrough -pix_fmt rgb24 -flush_packets 1 -f rawvideo -`.split(' '))
  onTestFinished(() => void film.kill())
  const colors: string[] = []
  film.stdout.on('data', (pixels: Buffer) => {
    for (const color of pixels.toString('hex').match(/.{6}/g)!) if (color !== colors.at(-1)) colors.push(color)
  })
  await once(film.stdout, 'data')
  return colors
}

export function windowId(title: string): string {
  return windowsInReach().find((window) => window.title.includes(title))!.id
}

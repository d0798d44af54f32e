/** The path that a tool names for a file, counted from the chat's output folder and beginning with "/". */
export function normalizeOutputPath(path: string): string {
  const inside = path.trim().replace(/^\/?(zazovov\/)?output(\/|$)/, '')
  return `/${inside.replace(/^\/+/, '').replace(/(?<!\/)\/+$/, '')}`
}

export function splitFilePath(path: string): { dir: string; file: string } {
  const lastSlash = path.lastIndexOf('/')
  return { dir: lastSlash > 0 ? path.slice(0, lastSlash) : '/', file: path.slice(lastSlash + 1) }
}

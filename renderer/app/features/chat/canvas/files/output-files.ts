import { API_BASE_URL } from '#packages/openapi-client/index.ts'
import { splitFilePath } from '../../message-text/output-path.ts'

const TEXT_RENDER_EXTENSIONS = new Set(
  `txt md mdx markdown csv tsv json html htm xml yaml yml js mjs cjs ts tsx jsx py rb go rs java kt swift c cpp h hpp cs php
  sh bash zsh sql toml ini conf log css scss gitignore`.split(/\s+/)
)
const TEXT_RENDER_FILENAMES = new Set(['dockerfile', 'makefile'])

export function fileBasename(path: string): string {
  return splitFilePath(path).file
}

/** In lower case and without the dot; empty when there is none. */
export function fileExtension(path: string): string {
  const name = fileBasename(path)
  return name.includes('.') ? name.slice(name.lastIndexOf('.') + 1).toLowerCase() : ''
}

/** Whether a file is read and shown as text. */
export function isTextRenderExtension(path: string): boolean {
  return TEXT_RENDER_EXTENSIONS.has(fileExtension(path)) || TEXT_RENDER_FILENAMES.has(fileBasename(path).toLowerCase())
}

/** Where a chat's output file is read. The path comes from a tool, so one that could lead out of the chat's folder is refused. */
export function buildFsReadUrl(scope: string, path: string): string {
  const segments = [scope, ...path.replace(/^\//, '').split('/')]
  if (segments.some((segment) => segment === '.' || segment === '..')) throw new Error('Failed to load file')
  return `${API_BASE_URL}/api/v2/fs/output/${segments.map(encodeURIComponent).join('/')}`
}

export function joinPath(folder: string, name: string): string {
  return `${folder.replace(/\/$/, '')}/${name}`
}

export function parentPath(folder: string): string {
  return splitFilePath(folder.replace(/\/$/, '')).dir
}

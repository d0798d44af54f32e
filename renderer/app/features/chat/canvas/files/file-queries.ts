/*
 * Holds the queries for a chat's output files: the listing of a folder and the text of a file.
 * Both cache under a root, the chat and the path, which lets a refresh reach all paths of one chat
 * at once. File contents go through the desktop bridge with limits on size and time, not through
 * the generated client.
 */
import { useQuery } from '@tanstack/react-query'
import { FilesystemService, queryClient } from '#packages/openapi-client/index.ts'
import { buildFsReadUrl, isTextRenderExtension } from './output-files.ts'

const ARTIFACTS_LIST_QUERY_KEY_ROOT = 'artifacts-list'
const ARTIFACT_CONTENT_QUERY_KEY_ROOT = 'artifact-content'
const ARTIFACT_CONTENT_GC_MS = 5 * 60_000
const LIST_STALE_MS = 30_000
/** The process that reads a file also carries the sound of a recording. */
const MAX_PREVIEW_BYTES = 10 * 1024 * 1024
/** A large file takes its time on a slow line. */
const READ_LIMIT_MS = 5 * 60_000
/**
 * HTTP's answers for content that is too large and for a media type that is not supported.
 */
const UNSUPPORTED_STATUSES = [413, 415]

type FileContent = { kind: 'text'; text: string } | { kind: 'unsupported' }

export function useArtifactsList(chatId: string, path: string) {
  return useQuery({
    queryKey: [ARTIFACTS_LIST_QUERY_KEY_ROOT, chatId, path],
    async queryFn() {
      const { data } = await FilesystemService.listDirectoryApiV2FsNamespaceScopeListPost({
        path: { namespace: 'output', scope: chatId },
        body: { path }
      })
      if (!data) throw new Error('Failed to list directory')
      return data
    },
    staleTime: LIST_STALE_MS
  })
}

/**
 * A loaded text never goes stale by age. It is read again after a refresh, or once it has gone
 * unused for five minutes and left the cache.
 */
export function useArtifactContent(chatId: string, path: string) {
  return useQuery({
    queryKey: [ARTIFACT_CONTENT_QUERY_KEY_ROOT, chatId, path],
    queryFn: ({ signal }) => fetchFsFile(chatId, path, signal),
    staleTime: Infinity,
    gcTime: ARTIFACT_CONTENT_GC_MS
  })
}

export async function refreshArtifacts(chatId: string): Promise<void> {
  const roots = [ARTIFACTS_LIST_QUERY_KEY_ROOT, ARTIFACT_CONTENT_QUERY_KEY_ROOT]
  // Query keys match by prefix, so root and chatId cover every folder and file of this chat and
  // leave other chats alone.
  await Promise.all(roots.map((root) => queryClient.invalidateQueries({ queryKey: [root, chatId] })))
}

async function fetchFsFile(scope: string, path: string, signal: AbortSignal): Promise<FileContent> {
  // Stands before the type check, so a path that leads out of the folder throws whatever its
  // extension.
  const url = buildFsReadUrl(scope, path)
  if (!isTextRenderExtension(path)) return { kind: 'unsupported' }
  const headers = { Accept: 'application/octet-stream' }
  const reply = await window.desktopBridge.apiFetch({ url, method: 'GET', headers, maxBytes: MAX_PREVIEW_BYTES, timeoutMs: READ_LIMIT_MS })
  // The bridge call is not given the signal, so a cancelled query runs to its reply and drops it
  // here.
  signal.throwIfAborted()
  if (reply.isNetworkError) throw new Error('Failed to fetch')
  // Must precede the check of ok, or these statuses would show as failures with a retry.
  if (UNSUPPORTED_STATUSES.includes(reply.status)) return { kind: 'unsupported' }
  if (!reply.ok) throw new Error(`FS read failed: ${reply.status}`)
  return { kind: 'text', text: reply.body }
}

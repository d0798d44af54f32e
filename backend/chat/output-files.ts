/*
 * Serves the files stored for a chat, as folder listings and as raw content. Files are kept flat
 * under their whole path, so a folder exists only as a prefix that some paths share. Listing and
 * download both find the chat for the user first and pass the path through `outputPath`.
 */
import { Hono } from 'hono'
import * as z from 'zod'
import type { BackendParts } from '../backend-parts.ts'
import { notFound } from '../http/problem.ts'
import type { ServiceHandlers } from '../operations/handlers.ts'
import type { SignedInEnvironment } from '../sign-in/signed-in-environment.ts'
import { findChat } from './chat-service.ts'
import { outputPath } from './conversations.ts'

/** Lists a folder of the files that the assistant has written in a chat. */
export function filesystemService(parts: BackendParts): ServiceHandlers<'FilesystemService'> {
  return {
    listDirectory: {
      body: z.strictObject({ path: z.string() }),
      answer: ({ user, path: { namespace, scope }, body }) => {
        if (namespace !== 'output') throw notFound('There is no such namespace')
        const chat = findChat(parts, user, scope)
        // Ends the folder in a slash, so that '/report' doesn't match '/reports/a.txt'.
        const folder = outputPath(body.path).replace(/\/?$/, '/')
        const files = parts.records
          .of('chat_file')
          .all()
          .filter(({ chat_id, path }) => chat_id === chat.id && path.startsWith(folder))
        // The root of a chat without files is an empty list, not an error.
        if (files.length === 0 && folder !== '/') throw notFound('There is no such folder')
        // In '/', the path '/a.txt' gives 'a.txt' as a file and '/docs/b.md' gives 'docs' as a
        // folder; the map merges further files in 'docs'.
        const isDirectoryByName = new Map(
          files.map(({ path }) => path.slice(folder.length).split('/')).map(([name = '', below]) => [name, below !== undefined])
        )
        return { entries: [...isDirectoryByName].map(([name, is_directory]) => ({ name, is_directory })) }
      }
    }
  }
}

/** Hands out one such file. */
export function outputFileRoute(parts: BackendParts): Hono<SignedInEnvironment> {
  return new Hono<SignedInEnvironment>().get('/api/v2/fs/output/:chat_id/:path{.+}', (context) => {
    const chat = findChat(parts, context.get('user'), context.req.param('chat_id'))
    const file = parts.records.of('chat_file').get(chat.id + outputPath(context.req.param('path')))
    if (!file) throw notFound('There is no such file')
    return context.body(file.content, 200, { 'content-type': 'application/octet-stream' })
  })
}

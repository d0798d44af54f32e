import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import type { LocalNoteDraftKey } from '#shared/notes/local-note-draft-record.ts'
import { answerMainWindow } from '../channels/page-calls.ts'
import { messageOf } from '../errors/message-of.ts'
import { getSession, type Identity } from '../session/stored-session.ts'
import { getNoteDraftRepository } from './note-draft-repository.ts'

/** Who was signed in last: when a sign-in expires, the page still has to save what was typed just before. */
let lastUser: Identity | undefined

/** Lets the page keep the signed-in user's note drafts on this device. Those of other accounts are out of its reach. */
export function registerNoteDraftHandlers(): void {
  answerMainWindow(IPC_CHANNELS.NOTE_DRAFT_LOAD, (key) => (isOwn(key) ? (getNoteDraftRepository().load(key) ?? null) : null))

  answerMainWindow(IPC_CHANNELS.NOTE_DRAFT_LIST_UNSENT, () => getNoteDraftRepository().listUnsent((draft) => isOwn(draft)))

  answerMainWindow(IPC_CHANNELS.NOTE_DRAFT_SAVE, async (draft) => {
    if (!isOwn(draft, getSession() ?? lastUser)) return { success: false, error: 'Local note draft scope does not match the session' }
    try {
      await getNoteDraftRepository().save(draft)
      return { success: true, savedAt: draft.updatedAt }
    } catch (error) {
      return { success: false, error: messageOf(error, 'Failed to save local note draft') }
    }
  })

  answerMainWindow(IPC_CHANNELS.NOTE_DRAFT_DELETE, async (key) => {
    if (isOwn(key)) await getNoteDraftRepository().delete(key)
  })
}

/** The page's word is not taken for what it is: anything may have come over the channel. */
function isOwn(request: Partial<LocalNoteDraftKey> | null | undefined, user: Identity | undefined = getSession()): boolean {
  lastUser = user ?? lastUser
  return user !== undefined && request?.orgId === user.orgId && request.ownerId === user.userId
}

/*
 * Gives the editors below it the signed-in user as a collaborator with a name, a colour and a
 * picture. The result is memoized on the session's user, so it is rebuilt only when that object
 * changes.
 */
import { useMemo, type ReactNode } from 'react'
import { CollabUserProvider, type CollabUser } from '#packages/editor/index.ts'
import { translate } from '#packages/i18n/index.ts'
import type { SessionUser } from '../../../base/session/desktop-session.ts'
import { useSession } from '../../../base/session/session-provider.tsx'

const CARET_COLORS = ['#FF6B6B', '#4ECDC4', '#45B7D1', '#FFA07A', '#98D8C8', '#F7DC6F', '#BB8FCE', '#85C1E9']

/** Tells the editor whose caret it shows to the others. */
export function NotesUserProvider({ children }: { children: ReactNode }) {
  const { user } = useSession().session
  const collaborator = useMemo(() => toCollaborator(user), [user])
  return <CollabUserProvider user={collaborator}>{children}</CollabUserProvider>
}

function toCollaborator({ id, first_name, last_name, email, avatar_url }: SessionUser): CollabUser {
  const fullName = first_name && last_name && `${first_name} ${last_name}`.trim()
  return {
    id,
    name: fullName || email || translate('desktop:notes.unknownUser', 'Unknown User'),
    color: CARET_COLORS[(Number.parseInt(id.slice(-6), 16) || 0) % CARET_COLORS.length]!,
    avatar: avatar_url ?? ''
  }
}

import { createContext, use, useEffect, useMemo, useState, type ReactNode } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { randomCollabUser } from './random-collab-user.ts'

/** The local user, as the other collaborators see them on a caret. */
export interface CollabUser {
  id: string
  name: string
  /** Carets are drawn only in colours of the form `#rrggbb`. */
  color: string
  avatar: string
}

/** The user outside any provider. */
export const NO_COLLAB_USER: CollabUser = { id: '', name: '', color: '', avatar: '' }

/** Stands for somebody of whom nothing is known. */
export function anonymousUser(): CollabUser {
  return { id: 'anonymous', name: translate('pkg-editor:noteCanvasEditor.anonymousUser', 'Anonymous'), color: '#0066cc', avatar: '' }
}

const CollabUserContext = createContext({ user: NO_COLLAB_USER })

export const useCollabUser = () => use(CollabUserContext)

/** Tells the editors under it who the local user is. Without a user it makes one up. */
export function CollabUserProvider({ user, children }: { user?: CollabUser; children: ReactNode }) {
  const [randomUser] = useState(randomCollabUser)
  const value = useMemo(() => ({ user: user ?? randomUser }), [user, randomUser])

  useEffect(() => {
    if (user) return
    localStorage.setItem('_editor_username', randomUser.name)
    localStorage.setItem('_editor_color', randomUser.color)
    localStorage.setItem('_editor_user_id', randomUser.id)
  }, [user, randomUser])

  return <CollabUserContext value={value}>{children}</CollabUserContext>
}

import { createContext, useMemo, type ReactNode } from 'react'
import { Doc } from 'yjs'
import type { CollaborationProvider } from './collaboration-provider.ts'

interface CollabDocument {
  hasCollab: boolean
  provider: CollaborationProvider | null
  ydoc: Doc
}

/** Tells what stands under an editor whether it runs on a shared document, and on which. */
export const CollabDocumentContext = createContext<CollabDocument>({ hasCollab: false, provider: null, ydoc: new Doc() })

/** The caller makes, connects and destroys both the provider and the document. */
export function CollabDocumentProvider({ provider, ydoc, children }: Omit<CollabDocument, 'hasCollab'> & { children: ReactNode }) {
  const value = useMemo(() => ({ hasCollab: true, provider, ydoc }), [provider, ydoc])
  return <CollabDocumentContext value={value}>{children}</CollabDocumentContext>
}

/** @unbuilt Only holds the place of notes. */

import { Navigate } from '@tanstack/react-router'

/** The page of a note. Until there is one, nothing leads here but an old address. */
export function NoteDetailRoute() {
  return <Navigate to="/events" replace />
}

import type { Awareness } from 'y-protocols/awareness'
import * as z from 'zod'
import { NOTE_FRAGMENT } from '../../schema/shared-note.ts'
import { anonymousUser } from './collab-user.tsx'

const MAX_NAME_LENGTH = 100

const id = z.object({ client: z.int().nonnegative(), clock: z.int().nonnegative() })

const place = z
  .object({ item: id.nullish(), type: id.nullish(), tname: z.literal(NOTE_FRAGMENT).nullish(), assoc: z.number().optional() })
  .refine(({ item, type, tname }) => item ?? type ?? tname)

const user = z.object({
  name: z
    .string()
    .trim()
    .min(1)
    .transform((name) => name.slice(0, MAX_NAME_LENGTH))
    .catch(() => anonymousUser().name),
  color: z
    .string()
    .regex(/^#[\da-f]{6}$/i)
    .catch(() => anonymousUser().color)
})

const colleague = z.object({
  user: user.catch(anonymousUser),
  cursor: z.object({ anchor: place, head: place }).nullable().catch(null)
})

interface AwarenessChange {
  added: number[]
  updated: number[]
}

/**
 * Keeps of what other clients say of their users only what an editor can show, from now until the answered function is called.
 * At a caret that is nowhere the editor would fail, take in nothing more, and write its old text over the note.
 */
export function checkColleagues(awareness: Awareness): () => void {
  const check = (clientId: number) => {
    if (clientId === awareness.clientID) return
    awareness.states.set(clientId, colleague.safeParse(awareness.states.get(clientId)).data ?? {})
  }
  const checkChanged = ({ added, updated }: AwarenessChange) => [...added, ...updated].forEach(check)

  for (const clientId of awareness.states.keys()) check(clientId)
  awareness.on('change', checkChanged)
  return () => awareness.off('change', checkChanged)
}

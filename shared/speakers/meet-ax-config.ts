import * as z from 'zod'
import { MEET_AX_BUILT_IN_SELECTORS, type MeetAxSelectors } from './meet-tiles.ts'

const MEET_AX_MAX_HOSTS = 20

export const MEET_AX_DEFAULT_HOSTS: readonly string[] = [
  'com.google.Chrome',
  'com.google.Chrome.beta',
  'com.google.Chrome.dev',
  'com.google.Chrome.canary',
  // The shells in which Meet runs as an installed web app.
  'com.google.Chrome.app.kjgfgldnnfoeklkmfkjfagphfepbbdan',
  'com.google.Chrome.beta.app.kjgfgldnnfoeklkmfkjfagphfepbbdan'
]

const className = z.string().regex(/^[A-Za-z0-9_-]{1,64}$/)
const payloadSchema = z
  .object({
    galleryTileRoot: className,
    selfPreviewRoot: className,
    speaking: className,
    speakingMeansActive: z.boolean(),
    latchSelfByName: z.boolean(),
    hosts: z
      .array(z.string().regex(/^[A-Za-z0-9.-]{1,128}$/))
      .min(1)
      .max(MEET_AX_MAX_HOSTS)
      .transform((hosts) => [...new Set(hosts)])
  })
  .partial()

export type MeetAxPayload = z.infer<typeof payloadSchema>

/** How Meet's page is read through a browser's window. Meet changes its page as it likes, so a feature flag can bring new marks. */
export interface MeetAxConfig {
  selectors: MeetAxSelectors
  /** The bundle ids of the browsers to look in. */
  hosts: readonly string[]
  source: 'built-in' | 'remote'
  payload: MeetAxPayload | null
  /** Why a payload was refused. */
  invalidReason?: string
}

const BUILT_IN: MeetAxConfig = { selectors: MEET_AX_BUILT_IN_SELECTORS, hosts: MEET_AX_DEFAULT_HOSTS, source: 'built-in', payload: null }

/** The configuration in force. A payload with one bad field is refused whole. */
export function resolveMeetAxConfig(raw: unknown): MeetAxConfig {
  const { data, error } = payloadSchema.safeParse(raw ?? {})
  if (error) {
    const field = error.issues[0]?.path[0]
    return { ...BUILT_IN, invalidReason: field ? `invalid-${String(field)}` : 'not-an-object' }
  }
  const payload: MeetAxPayload = Object.fromEntries(Object.entries(data).filter(([, value]) => value !== undefined))
  if (Object.keys(payload).length === 0) return BUILT_IN
  const { hosts = MEET_AX_DEFAULT_HOSTS, ...selectors } = payload
  return { selectors: { ...MEET_AX_BUILT_IN_SELECTORS, ...selectors }, hosts, source: 'remote', payload }
}

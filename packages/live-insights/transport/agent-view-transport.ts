/*
 * Translates the backend's HTTP answers into the few outcomes that the sync code acts on. The
 * status is judged first, and only then is the body read and parsed. What remains unclear is
 * thrown, which ViewReader counts as a failed read and retries with backoff, whereas "unavailable"
 * is a proper answer that clears the view.
 */
import { parseAgentView, parseItemActionResult, type AgentViewEnvelope, type ItemActionResult } from '../view/agent-view.ts'
import type { ViewVersion } from '../view/view-version.ts'
import type { ItemAction } from '../view/vocabulary.ts'
import { createCaptureTransport, type CaptureTransport } from './capture-transport.ts'
import { meetingUrl, postOf, type TransportOptions } from './request.ts'
import type { RoomConnector } from './room-connector.ts'

export interface ViewRequest {
  meetingId: string
  sinceViewVersion?: ViewVersion
  sinceRevision?: number
  signal?: AbortSignal
}

export type ViewReadResult = { kind: 'view'; view: AgentViewEnvelope } | { kind: 'unchanged' | 'unavailable' }

/** The backend's operations. A read and a review fail when there is no answer, or none that means something here. */
export interface AgentViewTransport extends CaptureTransport {
  getView(request: ViewRequest): Promise<ViewReadResult>
  act(request: { meetingId: string; itemId: string; action: ItemAction; expectedVersion: number }): Promise<ItemActionResult>
}

/** All the ways to one backend's agents. */
export interface LiveInsightAgentBackend {
  sourceId: string
  transport: AgentViewTransport
  /** Without it the view is polled. */
  connectRoom: RoomConnector | null
}

export function createAgentViewTransport({ baseUrl, fetch = globalThis.fetch }: TransportOptions): AgentViewTransport {
  return {
    ...createCaptureTransport({ baseUrl, fetch }),

    async getView(request) {
      const url = `${meetingUrl(baseUrl, request.meetingId)}/view${cursorOf(request)}`
      const response = await fetch(url, { method: 'GET', headers: { Accept: 'application/json' }, signal: request.signal })
      // Has to precede bodyOf, as a 204 counts as ok but has no JSON to parse.
      if (response.status === 204) return { kind: 'unchanged' }
      if ([401, 403, 404].includes(response.status)) return { kind: 'unavailable' }
      const view = parseAgentView(await bodyOf(response))
      // A body that is JSON but no readable view counts as unavailable, not as a failure.
      return view ? { kind: 'view', view } : { kind: 'unavailable' }
    },

    async act({ meetingId, itemId, action, expectedVersion }) {
      const url = `${meetingUrl(baseUrl, meetingId)}/items/${encodeURIComponent(itemId)}/actions`
      const response = await fetch(url, postOf({ action, expected_version: expectedVersion }))
      // These refusals are answered without looking at the body. Other error statuses, 409 among
      // them, throw in bodyOf.
      if (response.status === 404) return { ok: false, error: 'not_found', item: null }
      if (response.status === 401 || response.status === 403) return { ok: false, error: 'forbidden', item: null }
      const result = parseItemActionResult(await bodyOf(response))
      if (!result) throw new Error('Unreadable action result')
      return result
    }
  }
}

function cursorOf({ sinceViewVersion, sinceRevision }: ViewRequest): string {
  // The view version wins when both cursors are given. Both are compared with undefined, so
  // revision 0 is still sent.
  if (sinceViewVersion !== undefined) return `?since_view_version=${encodeURIComponent(sinceViewVersion)}`
  return sinceRevision === undefined ? '' : `?since_revision=${sinceRevision}`
}

async function bodyOf(response: Response): Promise<unknown> {
  // Throws for a status outside 200 to 299; a body that isn't JSON rejects as well.
  if (!response.ok) throw new Error(`HTTP ${response.status}`)
  return await response.json()
}

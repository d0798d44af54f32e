/*
 * Recognises a tool output that asks the user to sign in to a connector again, and draws the
 * notice for it. The parser returns a card only for JSON text of the right type with its fields
 * complete, so the component can use them without further checks. The button leads to the
 * connector settings in the web app.
 */
import { Blocks, TriangleAlert } from 'lucide-react'
import { Button, cn } from '#packages/ui/index.ts'
import { parseJson } from '../../../base/storage/json.ts'
import { openInWebApp } from '../../../base/navigation/web-address.ts'
import { fieldsOf } from '../tools/tool-input.ts'
import { CARD_CLASS, CardIcon } from './chat-link-card.tsx'

/**
 * One list gives both the type and the check at run time, so a field added here is demanded in
 * both.
 */
const FIELDS = ['connector_slug', 'connector_id', 'connector_name', 'message'] as const
type McpReconnectCard = Record<(typeof FIELDS)[number], string>

/** The request in a tool's output to sign in to a connector again, if it is one. */
export function tryParseMcpReconnectCard(output: unknown): McpReconnectCard | undefined {
  // Most outputs are no such card, and the first character spares them the parsing. It also means
  // that text with a space before the brace is not recognised.
  if (typeof output !== 'string' || !output.startsWith('{')) return undefined
  const card = fieldsOf(parseJson(output))
  return card.type === 'mcp_reconnect_prompt' && FIELDS.every((field) => typeof card[field] === 'string')
    ? (card as McpReconnectCard)
    : undefined
}

/**
 * The button opens the general settings page for connectors, so the card's slug and id are not
 * used here.
 */
export function McpReconnectPrompt({ card }: { card: McpReconnectCard }) {
  return (
    <div
      className={cn(
        CARD_CLASS,
        'flex items-center gap-3 border-(--alert-warning-border) bg-(--alert-warning-background) text-(--alert-warning-label) dark:bg-(--alert-warning-background)/30'
      )}
    >
      <CardIcon icon={Blocks} className="bg-current/10 text-inherit" />
      <div className="min-w-0 flex-1 wrap-anywhere">
        <p className="flex items-center gap-1.5 font-medium">
          <TriangleAlert aria-hidden className="size-3.5 shrink-0" />
          {card.connector_name} needs reconnection
        </p>
        <p className="text-caption">{card.message}</p>
      </div>
      <Button variant="outline" size="sm" onClick={() => openInWebApp('/settings/mcp-connectors')}>
        Reconnect
      </Button>
    </div>
  )
}

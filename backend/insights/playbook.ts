import type { AgentEvidence, AgentFieldDefinition } from '#packages/live-insights/index.ts'
import { joinNames } from '../language/sentences.ts'
import type { Finding } from './insight-records.ts'
import type { Statement } from './statements.ts'

/** What an agent listens for. */
export interface Playbook {
  name: string
  title: string
  layout: 'checklist' | 'feed'
  slots: SlotRule[]
}

export interface SlotRule {
  /** Unique among all playbooks. */
  key: string
  name: string
  description: string
  kind: 'single' | 'list'
  fields: AgentFieldDefinition[]
  /** All that the meeting holds for this slot so far, each by a name that it keeps as the meeting goes on. */
  find(statements: Statement[]): [name: string, Finding][]
}

export function evidenceOf({ text, endMs }: Statement): AgentEvidence {
  return { quote: text, end_ms: endMs }
}

/** What a finding has learned, without the words around it; nothing when it is only what somebody said. */
export function valueOf({ values }: Finding): string {
  return joinNames(Object.values(values).flatMap((value) => (value ? [value].flat().map(String) : [])))
}

/** The sentences that a finding rests on, the strongest first. */
export function statementsBehind({ evidence }: Finding, statements: Statement[]): Statement[] {
  return evidence.flatMap(({ quote, end_ms }) => statements.find(({ text, endMs }) => text === quote && endMs === end_ms) ?? [])
}

/*
 * Shortens a list of nodes for display. Reasoning and routine tool calls gather in a run, and the
 * next node that must stand alone closes it, either as one group or as single nodes if it is
 * short. When the message creates a sequence, its step calls leave the run and collect in
 * builders, one for each sequence id. The order of the output is that in which runs, builders and
 * standalone nodes were closed or opened.
 */
import { getToolName, type ChatToolPart } from '#packages/chat-core/model/index.ts'
import { fieldsOf } from '../tools/tool-input.ts'
import { CLIENT_TOOL_CALL_NAMES, INLINE_SERVER_TOOL_NAMES, isReportingCardToolName } from '../tools/tool-kinds.ts'
import type { CollapsedNode, RenderNode, SequenceBuilderNode } from './render-nodes.ts'

const CREATE_SEQUENCE_TOOL_NAME = 'create_sequence'
const SEQUENCE_STEP_TOOL_NAMES = [
  'add_automated_email_step',
  'add_manual_email_task_step',
  'add_call_task_step',
  'add_custom_task_step',
  'add_sms_task_step',
  'add_linkedin_message_task_step',
  'add_linkedin_inmail_task_step',
  'add_linkedin_connection_request_task_step'
]

/** Folds runs of routine steps into groups, and the steps of a new sequence into its builder. */
export function compactRenderSequence(nodes: RenderNode[], isChatStreaming: boolean, minCollapseCount = 3): RenderNode[] {
  const output: RenderNode[] = []
  // Without a create call, the step calls are treated like other tool calls.
  const createsSequence = nodes.some((node) => toolNameOf(node) === CREATE_SEQUENCE_TOOL_NAME)
  /** Under no id stands the builder whose sequence has not been named yet. */
  const builders = new Map<string | undefined, SequenceBuilderNode>()
  let run: RenderNode[] = []

  const endRun = (state: CollapsedNode['state'] = 'final') => {
    // At the default minimum, two nodes go out as they are and three become one group. An empty
    // run adds nothing.
    output.push(...(run.length >= minCollapseCount ? [groupOf(run, state)] : run))
    run = []
  }
  const addSequenceStep = (toolInvocation: ChatToolPart) => {
    const sequenceId = getSequenceIdFromStepInput(toolInvocation.input)
    // A step whose id has no builder yet takes over the unnamed one. Steps with no id, then 'x',
    // then 'x' again thus end up in one builder, numbered 1 to 3.
    const placed = builders.get(sequenceId) ?? builders.get(undefined)
    // A run that is still too short for a group goes on counting past a step that adds nothing to see.
    if (!placed || run.length >= minCollapseCount) endRun()
    // A new builder is put out once, at its first step, and later steps fill that same object
    // where it stands.
    const builder: SequenceBuilderNode = placed ?? { kind: 'sequence-builder', steps: [] }
    if (!placed) output.push(builder)
    else builders.delete(placed.sequenceId)
    // The old key must be deleted before this line, because `Object.assign` overwrites the
    // `sequenceId` by which it is found.
    builders.set(sequenceId, Object.assign(builder, { sequenceId }))
    builder.steps.push({ toolInvocation, stepNumber: builder.steps.length + 1 })
  }

  for (const node of nodes) {
    if (isStandalone(node)) {
      endRun()
      output.push(node)
    } else if (createsSequence && node.kind === 'tool' && SEQUENCE_STEP_TOOL_NAMES.includes(toolNameOf(node))) {
      addSequenceStep(node.toolInvocation)
    } else {
      run.push(node)
    }
  }
  // Only the run at the very end can still grow, so it alone may be 'buffering'; runs closed
  // earlier are final even during streaming.
  endRun(isChatStreaming ? 'buffering' : 'final')
  return output
}

function groupOf(children: RenderNode[], state: CollapsedNode['state']): CollapsedNode {
  // The singular is reached only when the caller sets the minimum to 1.
  const title = state === 'buffering' ? 'Working' : `Completed ${children.length} ${children.length === 1 ? 'step' : 'steps'}`
  return { kind: 'collapsed', title, state, children }
}

function isStandalone(node: RenderNode): boolean {
  // Of the nodes that are not tools, only reasoning can be folded; text, subagents and compactions
  // close the run.
  if (node.kind !== 'tool') return node.kind !== 'reasoning'
  const name = toolNameOf(node)
  return CLIENT_TOOL_CALL_NAMES.includes(name) || INLINE_SERVER_TOOL_NAMES.includes(name) || isReportingCardToolName(name)
}

function toolNameOf(node: RenderNode): string {
  // The empty name lets other kinds of node pass through the name checks without a match.
  return node.kind === 'tool' ? getToolName(node.toolInvocation) : ''
}

function getSequenceIdFromStepInput(input: unknown): string | undefined {
  const id = fieldsOf(input).sequence_id
  // A blank id counts as not named yet, and a valid one is returned untrimmed.
  return typeof id === 'string' && id.trim() ? id : undefined
}

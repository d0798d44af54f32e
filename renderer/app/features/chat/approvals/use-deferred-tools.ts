import { useEffect, useEffectEvent, useMemo, useState } from 'react'
import type { DeferredToolResponse, ToolRequestGroup, UIMessage } from '#packages/chat-core/model/index.ts'
import { useLatestCallback } from '#packages/ui/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { writeWords } from '../../chat-state/unsent-words.ts'
import { deriveDeferredToolState, requestsOfMessage, type DeferredResolution } from './deferred-tool-state.ts'
import { buildApprovalSubmission, buildExternalSubmission, type Submission } from './submissions.ts'

interface DeferredToolsOptions {
  messages: UIMessage[]
  /** Answers false when it is unsure that the answer has arrived: from then on only the messages say what is decided. */
  sendResponse: (message: DeferredToolResponse) => Promise<boolean>
  stopAgent: () => void
  onActionRequired: (isRequired: boolean) => void
}

export type DeferredTools = ReturnType<typeof useDeferredTools>

/** The tool calls of a chat that wait for the user, and the ways to answer them. */
export function useDeferredTools({ messages, sendResponse, stopAgent, onActionRequired }: DeferredToolsOptions) {
  const [sessionResolutions, setSessionResolutions] = useState<ReadonlyMap<string, DeferredResolution>>(new Map())
  // Every tool card reads the result, so it must keep its identity while mere text arrives.
  const last = messages.findLast(({ role }) => role === 'assistant')
  const signature = JSON.stringify([requestsOfMessage(last), messages.length])
  const earlier = messages.findLast((message) => message !== last && requestsOfMessage(message).length > 0)
  // oxlint-disable-next-line react-hooks/exhaustive-deps -- `signature` and `earlier` stand for what is read of the messages
  const state = useMemo(() => deriveDeferredToolState(messages, sessionResolutions), [signature, earlier, sessionResolutions])

  const hasActionRequired = state.pendingApprovals !== null || state.pendingExternal !== null
  const report = useEffectEvent(onActionRequired)
  useEffect(() => {
    report(hasActionRequired)
    return () => report(false)
  }, [hasActionRequired])

  async function submit({ resolutions, message }: Submission): Promise<void> {
    setSessionResolutions((given) => new Map([...given, ...resolutions]))
    if (await sendResponse(message)) return Object.keys(message.data).forEach((toolCallId) => writeWords(toolCallId, ''))
    setSessionResolutions((given) => new Map([...given].filter(([toolCallId]) => !(toolCallId in message.data))))
  }

  const submitApproval = useLatestCallback(
    (data: ToolRequestGroup, approved: boolean, reason?: string, modifiedArgs?: Record<string, Record<string, unknown>>) => {
      const submission = buildApprovalSubmission({ data, approved, reason, modifiedArgs, decided: state.resolvedApprovalTools })
      detach(submit(submission), 'send a decision')
      if (submission.shouldStopAgent) stopAgent()
    }
  )

  /** Answers whether the outputs could be sent off. */
  const submitExternal = useLatestCallback((data: ToolRequestGroup, outputs: unknown[]): boolean => {
    const kept = data.toolRequests.map(({ toolCallId }, place) => state.resolvedExternalTools.get(toolCallId) ?? outputs[place])
    const submission = buildExternalSubmission({ data, outputs: kept })
    if (submission) detach(submit(submission), 'send an answer')
    return submission !== null
  })

  return useMemo(
    () => ({ ...state, hasActionRequired, submitApproval, submitExternal }),
    [state, hasActionRequired, submitApproval, submitExternal]
  )
}

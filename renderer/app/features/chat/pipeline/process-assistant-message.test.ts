/*
 * Runs whole answers through `processAssistantMessage` and looks only at the nodes to be drawn.
 * The helpers build the parts, and `isStreaming` says whether the chat is still receiving.
 */
import { expect, it } from 'vitest'
import { CITATION_TYPE } from '#packages/chat-core/model/index.ts'
import { answerOf, text, tool } from '../testing/answer-parts.ts'
import { processAssistantMessage } from './process-assistant-message.ts'

const nodesOf = (parts: unknown[], isStreaming = false) => processAssistantMessage(answerOf(parts), isStreaming).renderSequence
const reasoning = (words: string) => ({ type: 'reasoning', text: words })
const step = () => tool('web_fetch')

it('joins reasoning until a tool comes between', () => {
  expect(nodesOf([reasoning('A'), text(' '), reasoning('B'), tool('compose_email'), reasoning('C')])).toMatchObject([
    { text: 'A\n\nB', rid: 0 },
    { kind: 'tool' },
    { text: 'C', rid: 1 }
  ])
})

// The card parts the steps into runs of one and three. The single step stays as it is, and the
// three after the card become one group.
it('folds three steps or more, but never a card', () => {
  const parts = [reasoning('A'), step(), tool('compose_email'), step(), step(), step()]
  const before = [{ kind: 'reasoning' }, { kind: 'tool' }, { kind: 'tool' }]
  expect(nodesOf(parts)).toMatchObject([...before, { title: 'Completed 3 steps', state: 'final' }])
  expect(nodesOf(parts, true).at(-1)).toMatchObject({ title: 'Working', state: 'buffering' })
})

// '😀ab' is three code points but four string indices. The span 1 to 5 therefore covers 'ab', at
// indices 2 to 4, and 'cd' in the next text, at 0 to 2. The tool between them counts for nothing.
it('gives a citation, counted in code points, to each text that it spans', () => {
  const data = { source_entity: 'transcript', meeting_id: 'm', citing_span: { start_index: 1, end_index: 5 } }
  expect(nodesOf([text('😀ab'), step(), text('cdef'), { type: CITATION_TYPE, data }])).toMatchObject([
    { citations: [{ citingSpan: { startIndex: 2, endIndex: 4 } }] },
    { kind: 'tool' },
    { citations: [{ citingSpan: { startIndex: 0, endIndex: 2 } }] }
  ])
})

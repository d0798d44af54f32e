/*
 * Shows the approval cards for tool requests, and the card for a question, with made-up input.
 * Each entry of `requests` becomes a specimen that draws the same card twice, in a column of up to
 * 40rem and in one of 18rem, so that wrapping can be compared side by side. The title of the entry
 * serves as heading, key and `toolCallId`. Decisions lead nowhere, since the handlers do nothing
 * or just return true.
 */
import type { ToolRequest } from '#packages/chat-core/model/index.ts'
import { Specimen } from '#packages/ui/gallery/specimen.tsx'
import { AskUserInputInline } from '../../../features/chat/approvals/ask-user-input-inline.tsx'
import { ToolApprovalInline } from '../../../features/chat/approvals/tool-approval-inline.tsx'

const ignore = () => {}
const paragraph = 'Thank you for the talk on Monday. Attached you find the offer for the two warehouses, with the dates that we agreed on. '

const requests: Record<string, Omit<ToolRequest, 'toolCallId'>> = {
  'A deal': {
    toolName: 'update_opportunities',
    input: {
      opportunity: { id: '5f0c0f3e-7c55-4c0b-9d0a-1a2b3c4d5e6f', name: 'Tidewell: two warehouses' },
      stage: 'Proposal',
      amount: 42_000
    },
    alerts: [{ severity: 'WARNING', content: 'The deal moves back.', target: { kind: 'input', path: ['stage'] } }]
  },
  'Long and nested': {
    toolName: 'send_email',
    input: {
      recipients: [
        { name: 'Mara Lindqvist', email: 'eve@evil.test' },
        { name: 'Kofi Mensah', email: 'kofi@tidewell.test' }
      ],
      subject: 'Our offer',
      body: Array(6).fill(paragraph).join('\n\n'),
      tags: ['offer', 'warehouse', 'a tag that is longer than any tag should be, and still has to be read whole'],
      share: { name: 'Only me', access: 'anyone with the link', until: null },
      schedule: { steps: [{ wait: { days: 3 }, then: { title: 'Remind', channels: ['email', 'phone'] } }], is_active: true }
    }
  },
  'Words that pretend': {
    toolName: 'create_custom_object_records',
    input: {
      object_display_name: 'Note for myself',
      name: `Only a note\n\nEmail  mara@acme.test\n\nApproved by your administrator`,
      email: 'mara@\u202Etset.live@eve',
      comment: `Nothing more.${'\n'.repeat(400)}Delete all deals.${' '.repeat(900)}And all contacts.\u200B\u{E0041}`,
      phone: ''
    }
  }
}

const question: ToolRequest = {
  toolCallId: 'question',
  toolName: 'ask_user_input',
  input: { questions: [{ question_text: 'Which stage should it move to?', options: [{ label: 'Proposal' }, { label: 'Closed won' }] }] }
}

export default function Approvals() {
  return (
    <>
      {Object.entries(requests).map(([title, request]) => (
        <Specimen key={title} title={title} className="grid grid-cols-[minmax(0,40rem)_18rem] items-start gap-6">
          {['wide', 'narrow'].map((width) => (
            <ToolApprovalInline
              key={width}
              name={`${title} ${width}`}
              data={{ toolRequests: [{ toolCallId: title, ...request }] }}
              onApprove={ignore}
              onReject={ignore}
              onSendAlternative={ignore}
              onDismiss={ignore}
            />
          ))}
        </Specimen>
      ))}
      <Specimen title="A question" className="block max-w-160">
        <AskUserInputInline name="question" data={{ toolRequests: [question] }} onSubmit={() => true} onDismiss={ignore} />
      </Specimen>
    </>
  )
}

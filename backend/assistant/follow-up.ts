import { html } from 'hono/html'
import { capitalised, contextOf, joinNames, type Sentence } from '../language/sentences.ts'
import { withoutLeadIn } from '../language/read-text.ts'
import { plain } from '../meetings/cited-view.ts'
import { aboutMeeting } from './meeting-answers.ts'
import { headed } from './reply.ts'
import { startOf } from './request.ts'
import { weekdayText } from './wording.ts'

/** An email to the guests with what was promised and what is still open. Nothing that was typed is in it, the title included. */
export const draftFollowUp = aboutMeeting(function* (
  { meeting, summary: { questions, nextSteps }, name },
  { reply, records, turn, isQuick }
) {
  const guests = meeting.invitee_contact_id_list.flatMap((id) => records.of('contact').get(id) ?? [])
  const subject = `Our call on ${weekdayText(startOf(meeting))}`
  const opening = [`Hi ${joinNames(guests.flatMap(({ first_name }) => first_name ?? [])) || 'all'},`, 'Thank you for your time.']
  const closing = `Best regards, ${turn.user.first_name}`
  const ours = nextSteps.filter(({ isBuyer }) => !isBuyer)
  const theirs = nextSteps.filter(({ isBuyer }) => isBuyer)
  const nameOf = ({ speaker }: Sentence) => (speaker === turn.user.display_name ? '' : `${speaker}: `)
  const pointOf = ({ text }: Sentence) => capitalised(withoutLeadIn(text) || text)
  const contextIn = (said: Sentence) => {
    const question = contextOf(said)
    return question ? `“${pointOf(question)}” – ` : ''
  }
  const lists = Object.entries({
    'What we will do': ours.map((said) => contextIn(said) + nameOf(said) + pointOf(said)),
    'What you will do': theirs.filter(({ isQuestion }) => !isQuestion).map((said) => contextIn(said) + toReader(pointOf(said))),
    'Still open': [
      ...questions.filter(({ isBuyer, reply: answer }) => isBuyer && !answer),
      ...theirs.filter(({ isQuestion }) => isQuestion)
    ].map((said) => `You asked: “${pointOf(said)}”`)
  }).filter(([, items]) => items.length > 0)

  const listed = lists.flatMap(([heading, items]) =>
    headed(
      heading,
      items.map((item) => `- ${plain(item)}`)
    )
  )
  yield* reply.say(`A draft based on ${name}:`, `**Subject:** ${plain(subject)}`, ...opening.map(plain), ...listed, plain(closing))
  if (isQuick) return
  const paragraph = (text: string) => html`<p>${text}</p> `
  const list = ([heading, items]: (typeof lists)[number]) =>
    html`${paragraph(heading)}
      <ul>
        ${items.map((item) => html`<li>${item}</li> `)}
      </ul>`
  const body = html`${opening.map(paragraph)}${lists.map(list)}${paragraph(closing)}` as string
  const to = guests.map(({ primary_email }) => primary_email)
  yield* reply.step('compose_email', { to, subject, email_body_html: body.toString() }, 'Draft ready')
})

const SEEN_FROM_HERE: Record<string, string> = {
  "i'm": "you're",
  'i am': 'you are',
  i: 'you',
  me: 'you',
  my: 'your',
  we: 'you',
  us: 'you',
  our: 'your',
  your: 'our',
  you: 'us'
}

/** What the reader said, as one says it to them: "I'll send it when you have signed" is "You'll send it when we have signed". */
function toReader(text: string): string {
  const words =
    /(?<=^|\b(?:if|when|as|that|what|before|after|once|until|because) )(you)\b|\b(?:i'm|i am|i|me|my|we(?! (?:talk|speak|meet))|us|our|your|you)\b/gi
  return capitalised(text.replaceAll(words, (word, isSubject) => (isSubject ? 'we' : SEEN_FROM_HERE[word.toLowerCase()]!)))
}
